#include "ui/chat/list/history_start.h"

#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/sentence.h"
#include "ui/chat/list/relationship_bar.h"
#include "ui/widgets/avatar.h"

namespace ui::chat {
namespace {

void draw_sentence(Ui& ui, std::string_view name) {
  const float size = fonts::chat_size();
  const Colour colour = palette::current().header_primary;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing().x = 0;
    for (const auto& [text, gap] : i18n::pieces_of("This is the beginning of your direct message history with {name}."))
      ui.label(
          Text(gap ? name : text).font(gap ? fonts::bold(size) : fonts::plain(size)).colour(colour).own_direction());
  });
}

}

void draw_conversation_start(App& app, Ui& ui, const Channel& channel) {
  constexpr Vec2 AVATAR{80, 80};
  const User* other = channel.recipients.empty() ? nullptr : &channel.recipients.front();
  const std::string_view name = store::channel_display_name(app.store(), channel);
  const Colour colour = palette::current().header_primary;
  ui.spacing().y = 0;
  const Rect avatar = ui.allocate(AVATAR).rect;
  if (other)
    paint_avatar(ui, avatar, *other);
  else
    paint_avatar(ui, avatar, "", name);
  ui.space(8);
  ui.label(Text(name).font(fonts::bold(32)).colour(colour).own_direction());
  if (other) {
    ui.space(4);
    ui.label(Text(other->username).font(fonts::medium(24)).colour(colour));
  }
  ui.space(14);
  draw_sentence(ui, name);
  if (!other || other->system) return;
  ui.space(10);
  draw_relationship_bar(app, ui, *other);
}

}
