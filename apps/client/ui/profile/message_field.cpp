#include "ui/profile/message_field.h"

#include "app/messages/outgoing_emoji.h"
#include "style/fonts.h"
#include "toolkit/keyboard.h"
#include "ui/expression/emoji_popout.h"
#include "ui/profile/popout_host.h"
#include "ui/rich_text/inline_tokens.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"

namespace ui::profile {

Id message_field_id(Snowflake user) {
  return Id::of("profile_dm", user);
}

namespace {

void draw_emoji_button(App& app, Ui& ui, const ShownPerson& shown, const Rect& box) {
  const IconLook look{.glyph = 18,
                      .name = "Emoji",
                      .fill = Shades{.lit = palette::faint(31)},
                      .ink = Shades{shown.colours.interactive_normal, shown.colours.interactive_hover},
                      .radius = 8};
  if (!icon_button_at(ui, box, message_field_id(shown.id()).with("emoji"), icons::EMOJI, look).clicked()) return;
  const auto add = [user = shown.id()](App& app, const expression::ReactionEmoji& emoji) {
    const std::string& message = message_to(app, user) += app::emoji_text(emoji);
    focus_at_end(app.ctx(), message_field_id(user), message);
  };
  app.later([at = Vec2{box.max.x + 8, box.min.y}, add](App& app) {
    expression::ask_for_emoji(app, {.at = at, .picked = add});
  });
}

}

void draw_message_field(App& app, Ui& ui, const ShownPerson& shown, std::string& text, bool answered) {
  constexpr float SIDE = 15, EMOJI = 32, TO_EDGE = 8;
  const Id id = message_field_id(shown.id());
  const float height = shown.theme ? 44 : 46;
  const Rect box = ui.allocate({ui.available_width(), height}).rect;
  if (shown.theme)
    ui.painter().rect(box, CornerRadii::same(8), shown.theme->dark ? Colour{31, 31, 31, 31} : palette::black(20));
  else
    ui.painter().rect(box.grown(-0.5f), CornerRadii::same(8), palette::black(31), {1, palette::current().border});

  if (ui.ctx().has_focus(id) && consume_plain_enter(ui.input())) app.later(send_popout_message);
  const std::string hint =
      i18n::translate_format(answered ? "Reply to {name}'s status" : "Message @{name}", {{"name", shown.name()}});
  const Rect inside{{box.min.x + SIDE, box.min.y + 1}, {box.max.x - EMOJI - 2 * TO_EDGE, box.max.y - 1}};
  take_words(ui.ctx(), id);
  ui.child({.rect = inside, .layout = Layout::row()}, [&](Ui& ui) {
    const TextEdit field{.text = text,
                         .name = hint,
                         .id = id,
                         .width = inside.width(),
                         .font = fonts::plain(14),
                         .colour = shown.colours.text_normal,
                         .hint = Text(hint).colour(shown.colours.text_muted),
                         .margin = {}};
    rich_text::place_with_tokens(ui, field, app.store(), {});
  });
  draw_emoji_button(app, ui, shown, Rect::around({box.max.x - TO_EDGE - EMOJI / 2, box.center().y}, {EMOJI, EMOJI}));
}

}
