#include "ui/chat/message/reply_preview.h"

#include <algorithm>

#include <fmt/format.h>

#include "app/navigation.h"
#include "app/settings/plugin_effects.h"
#include "base/text/shorten.h"
#include "local/prefs/applied.h"
#include "store/message_words.h"
#include "store/messages.h"
#include "store/users.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/widget_details.h"
#include "ui/chat/message/author.h"
#include "ui/chat/message/link_rules.h"
#include "ui/rich_text/preview_text.h"
#include "ui/rich_text/spoken_text.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

constexpr float SIZE = 14;
constexpr size_t LONGEST = 140;  // characters

// The copy that came with the reply is used only if the message itself isn't known.
const Message* answered_message(App& app, const Message& reply) {
  const auto id = reply.message_reference ? reply.message_reference->message_id : std::nullopt;
  if (!id) return reply.referenced_message.get();
  if (const Message* answered = store::message(app.store(), reply.channel_id, *id)) return answered;
  const store::HistoryState* history = store::history(app.store(), reply.channel_id);
  const bool would_be_listed = history && history->is_live() && history->covers(*id);
  return would_be_listed ? nullptr : reply.referenced_message.get();
}

// The text in place of the quoted message; empty: the message is shown.
std::string_view replacement(App& app, const Message* answered) {
  if (!answered) return i18n::translate("Original message was deleted");
  return app::hides_messages_of(app, answered->author.id) ? "•••" : "";
}

std::string first_words(App& app, const Message& message) {
  if (const char* placeholder = reply_placeholder(message)) return std::string(i18n::translate(placeholder));
  return std::string(text::first_characters(rich_text::preview_line(app, message), LONGEST));
}

// The preview shows formatting marks, which a screen reader shouldn't say.
std::string spoken_words(App& app, const Message& message) {
  if (reply_placeholder(message)) return first_words(app, message);
  const std::string words = rich_text::spoken_text(app, message, store::words_of(message));
  return std::string(text::first_characters(words.substr(0, words.find('\n')), LONGEST));
}

void draw_author(App& app, Ui& ui, const Message& reply, const Message& answered) {
  const User& author = store::author(app.store(), answered);
  paint_avatar(ui, ui.allocate({16, 16}).rect, author);
  const bool pings = std::ranges::find(reply.mentions, author.id, &User::id) != reply.mentions.end();
  std::string name(author_name(app.store(), answered));
  if (pings) name.insert(0, "@");
  const Colour quiet_name =
      palette::legible(colour_math::mix(palette::current().bg_primary, author_colour(app.store(), answered), 0.64f));
  const Response label = Label{.text = Text(name)
                                           .font(author_font(app.store(), answered, fonts::medium(SIZE)))
                                           .colour(quiet_name)
                                           .own_direction(),
                               .fit = Label::OneLine,
                               .sense = Sense::clicks()}
                             .show(ui);
  react_to_author(app, answered, label.describe(WidgetNode::Link, name));
  draw_author_tag(app, ui, author, ui.id().with("reply_tag"));
}

void draw_words(App& app, Ui& ui, const Message& reply, const Message& answered) {
  const bool placeholder = reply_placeholder(answered);
  const Rect rest = Rect::from_size(ui.cursor(), {ui.available_width(), 20});
  const auto& colours = palette::current();
  const Colour ink = answered.deleted        ? palette::legible(colours.danger)
                     : ui.pointer_over(rest) ? colours.header_primary
                                             : colours.text_normal;
  const FontSpec font = placeholder ? FontSpec{SIZE, fonts::emphasis_font_family(false, true)} : fonts::plain(SIZE);
  const std::string words = first_words(app, answered);
  Response target =
      Label{.text = Text(words).font(font).colour(ink).own_direction(), .fit = Label::Cut, .sense = Sense::clicks()}
          .show(ui);
  if (placeholder)
    target =
        target |
        Label{.text = Text(icons::PICTURE).font(fonts::icons(SIZE)).colour(ink), .sense = Sense::clicks()}.show(ui);
  target.hand().describe(WidgetNode::Link, words);
  if (has_listener(ui.ctx())) speak_as(ui.ctx(), target, spoken_words(app, answered));
  if (target.clicked())
    app.later([channel = reply.channel_id, id = answered.id](App& app) { app::jump_to_message(app, channel, id); });
}

}

Rect draw_reply_preview(App& app, Ui& ui, const Message& reply) {
  constexpr float HEIGHT = 20, RIGHT_MARGIN = 24;
  const float left = prefs::applied().chat.compact ? 64 : 72;
  const Rect line{ui.cursor() + Vec2{left, 0}, {ui.max_rect().max.x - RIGHT_MARGIN, ui.cursor().y + HEIGHT}};
  ui.child({.rect = line, .layout = Layout::row()}, [&](Ui& ui) {
    ui.spacing().x = 4;
    const Message* answered = answered_message(app, reply);
    const std::string_view instead = replacement(app, answered);
    if (instead.empty()) {
      draw_author(app, ui, reply, *answered);
      draw_words(app, ui, reply, *answered);
    } else {
      ui.label(
          Text(instead).font({SIZE, fonts::emphasis_font_family(false, true)}).colour(palette::current().text_muted));
    }
  });
  ui.space(HEIGHT + 4);
  return line;
}

std::string spoken_answered(App& app, const Message& reply) {
  const Message* answered = answered_message(app, reply);
  if (const std::string_view instead = replacement(app, answered); !instead.empty()) return std::string(instead);
  const std::string whom =
      i18n::translate_format("Replying to {name}", {{"name", author_name(app.store(), *answered)}});
  return fmt::format("{}: {}", whom, spoken_words(app, *answered));
}

}
