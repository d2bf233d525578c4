#include "ui/composer/input_row.h"

#include <algorithm>

#include "app/chat_orders.h"
#include "base/text/characters.h"
#include "local/prefs/chat.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/composer/composer.h"
#include "ui/composer/inline_emoji.h"
#include "ui/composer/sending.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::composer {
namespace {

constexpr Vec2 BUTTON{32, 56};
constexpr float BESIDE_BUTTON = 8, LEFT = 11, BEFORE_TEXT = 16, RIGHT = 12;
constexpr float LEAST_WIDTH = 60;
constexpr float MOST_OF_WINDOW = 0.45f;  // a longer text scrolls
constexpr Margin AROUND_TEXT = Margin::xy(4, 17);

Response draw_attach_button(Ui& ui) {
  const palette::Palette& colours = palette::current();
  const Response button = ui.allocate(BUTTON, Sense::clicks());
  const Colour colour = button.hovered() ? colours.interactive_hover : colours.interactive_normal;
  paint_icon(ui.painter(), button.rect.center(), icons::ADD, 16, colour);
  return button.hand().describe(WidgetNode::Button, i18n::translate("Upload a File"));
}

Response draw_send_button(Ui& ui, bool filled) {
  const Response button = ui.allocate(BUTTON, Sense::clicks());
  const Vec2 c = button.rect.center();
  const Colour fill = !filled            ? Colour{78, 32, 12, 102}
                      : button.hovered() ? Colour{169, 69, 25, 255}
                                         : Colour{196, 81, 31, 255};
  const Colour arrow = filled ? palette::WHITE : Colour{120, 120, 120, 120};
  ui.painter().rect(Rect::around(c, {32, 32}), CornerRadii::same(8), fill);
  ui.painter().polygon({c + Vec2{8, 0}, c + Vec2{-7, -7}, c + Vec2{-4, 0}}, arrow);
  ui.painter().polygon({c + Vec2{-4, 0}, c + Vec2{8, 0}, c + Vec2{-7, 7}}, arrow);
  tooltip(button.hand(), "Send Message");
  return button.describe(WidgetNode::Button, i18n::translate("Send Message"));
}

// Typing or pasting goes to the message box even after a click elsewhere, as long as nothing else has the keyboard.
bool wants_keyboard_back(App& app, Ui& ui) {
  if (ui.ctx().focused() || app.state<app::MessageEdit>().message || ui.ctx().any_popup_open()) return false;
  return std::ranges::any_of(ui.input().events, [](const Event& event) {
    return std::holds_alternative<event::Text>(event) || std::holds_alternative<event::Paste>(event);
  });
}

TextEdit::Output draw_field(App& app, Ui& ui, const InputRow& row, float width) {
  const palette::Palette& colours = app.palette();
  const Id id = field_id(row.channel);
  const FontSpec font = fonts::plain(fonts::chat_size());
  const auto before = ui.data().get_or(id, TextEditState{}).selection;
  if (wants_keyboard_back(app, ui)) ui.ctx().request_focus(id);

  const TextEdit edit{
      .text = row.text,
      .id = id,
      .multiline = true,
      .width = width,
      .font = font,
      .colour = colours.text_normal,
      .hint = Text(row.placeholder).colour(colours.light ? colours.text_muted : Colour{96, 96, 98, 102}),
      .frame = false,
      .margin = AROUND_TEXT,
      .layout = [&](Ui& ui, std::string_view text, float wrap) { return lay_out_with_gaps(ui, text, font, wrap); }};
  TextEdit::Output field = edit.place(ui);

  if (row.kept_selection && field.response.contains_pointer()) {
    field.selection = row.kept_selection;
    ui.data().set(id, TextEditState{field.selection});
  }
  const auto emoji = find_inline_emoji(row.text);
  if (emoji.empty() || !field.selection) return field;
  const std::optional<size_t> previous = before ? std::optional(before->cursor) : std::nullopt;
  if (const size_t at = outside_emoji(emoji, field.selection->cursor, previous); at != field.selection->cursor) {
    field.selection = {field.selection->empty() ? at : field.selection->anchor, at};
    ui.data().set(id, TextEditState{field.selection});
    ui.ctx().request_redraw();
  }
  if (field.galley->job->text.size() == row.text.size()) paint_inline_emoji(ui, field, emoji);
  return field;
}

}

InputAnswer draw_input_row(App& app, Ui& ui, const InputRow& row) {
  const bool has_send_button = app.state<prefs::Chat>().send_button;
  InputAnswer answer;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing() = {};
    ui.space(LEFT);
    const Response attach = draw_attach_button(ui);
    if (attach.clicked()) answer.attach = Rect::around(attach.rect.center(), {32, 32});
    ui.space(BEFORE_TEXT);

    const float beside = RIGHT + (has_send_button ? BESIDE_BUTTON + BUTTON.x : 0);
    const float width = std::max(LEAST_WIDTH, ui.available_width() - beside);
    const float height = std::max(BUTTON.y, ui.ctx().screen_rect().height() * MOST_OF_WINDOW);
    // It grows with the text, whatever room its panel had before.
    const ScrollArea room{.id = Id::of("composer_scroll", row.channel),
                          .max_size = {width, height},
                          .min_scrolled = {0, height},
                          .animated = false};
    room.show(ui, [&](Ui& ui) { answer.field = draw_field(app, ui, row, width); });

    if (has_send_button) {
      ui.space(BESIDE_BUTTON);
      const bool filled = !text::trim(row.text).empty();
      answer.send = draw_send_button(ui, filled).clicked() && filled;
    }
  });
  return answer;
}

}
