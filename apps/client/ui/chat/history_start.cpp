#include "ui/chat/history_start.h"

#include <string>

#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/relationship_bar.h"
#include "ui/widgets/avatar.h"

namespace ui::chat {
namespace {

// The name stands out in it, wherever a language puts it.
void draw_sentence(Ui& ui, const std::string& name) {
  const Colour colour = palette::current().header_primary;
  const float size = fonts::chat_size();
  const std::string sentence =
      i18n::translate_format("This is the beginning of your direct message history with {name}.", {{"name", name}});
  const size_t at = sentence.find(name);
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {};
    if (at == sentence.npos) return void(ui.label(Text(sentence).font(fonts::plain(size)).colour(colour)));
    ui.label(Text(sentence.substr(0, at)).font(fonts::plain(size)).colour(colour));
    ui.label(Text(name).font(fonts::bold(size)).colour(colour));
    ui.label(Text(sentence.substr(at + name.size())).font(fonts::plain(size)).colour(colour));
  });
}

}

void draw_conversation_start(App& app, Ui& ui, const Channel& channel) {
  constexpr Vec2 AVATAR{80, 80};
  const auto& colours = palette::current();
  const std::string name(store::channel_display_name(app.store(), channel));
  const User* other = channel.recipients.empty() ? nullptr : &channel.recipients[0];
  Frame{.inner = Margin::xy(16, 16)}.show(ui, [&](Ui& ui) {
    ui.spacing() = {};
    const Rect avatar = ui.allocate(AVATAR).rect;
    other ? paint_avatar(ui, avatar, *other) : paint_avatar(ui, avatar, "", name);
    ui.space(8);
    ui.label(Text(name).font(fonts::bold(32)).colour(colours.header_primary));
    if (other) {
      ui.space(4);
      ui.label(Text(other->username).font(fonts::medium(24)).colour(colours.header_primary));
    }
    ui.space(14);
    draw_sentence(ui, name);
    if (!other || other->system || other->bot) return;
    ui.space(10);
    draw_relationship_bar(app, ui, *other);
  });
}

}
