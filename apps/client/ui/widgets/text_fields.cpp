#include "ui/widgets/text_fields.h"

#include <algorithm>

#include "base/text/characters.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/keyboard.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui {

namespace {

constexpr Margin FIELD_MARGIN = Margin::xy(10, 8), MARGIN_WITH_ICON{34, 10, 8, 8};

// Whether the field is drawn for the first or second time since it appeared.
struct Appearance {
  uint64_t since = 0, seen = 0;
};

// A new field takes the keyboard only if nothing else has it. A control that has just disappeared doesn't count, such
// as the button that led to this step of a dialog.
bool finds_keyboard_free(Ui& ui, Id id) {
  auto& appearance = ui.data().get_or_insert<Appearance>(id);
  const uint64_t pass = ui.ctx().frame_nr();
  if (appearance.seen + 1 < pass) appearance.since = pass;
  appearance.seen = pass;
  if (pass > appearance.since + 1 || keys_wait(ui.ctx())) return false;
  const auto focused = ui.ctx().focused();
  if (!focused) return true;
  const auto last = ui.ctx().last_response(*focused);
  return pass == appearance.since + 1 && (!last || !last->sense.focusable);
}

// The border is inside the rectangle.
drawcore::Shape frame_around(const Rect& rect, Colour line) {
  return {drawcore::shape::RectangleSpec{.rect = rect.grown(-1),
                                         .corners = CornerRadii::same(7),
                                         .fill = palette::black(palette::current().light ? 10 : 31),
                                         .line = {1, line}}};
}

}

FieldAnswer text_field(Ui& ui, const TextField& field) {
  const palette::Palette& colours = palette::current();
  const auto& [name, place] = field.label;
  const bool has_label = place == FieldLabel::Above;
  const bool is_label_clicked =
      has_label &&
      ui.interact(field_label(ui, name, field.required).rect, field.id.with("label"), {.click = true}).clicked();

  const bool takes_focus = field.takes_focus && finds_keyboard_free(ui, field.id);
  const bool composing = std::ranges::any_of(
      ui.input().events, [](const Event& event) { return std::holds_alternative<event::ImePreedit>(event); });
  const bool had_focus = ui.ctx().has_focus(field.id);
  const size_t behind = ui.painter().reserve();
  const TextEdit edit{.text = field.text,
                      .name = name.shown(),
                      .id = field.id,
                      .multiline = field.rows > 1,
                      .rows = field.rows,
                      .width = field.width.value_or(ui.available_width()),
                      .font = fonts::plain(15),
                      .colour = field.enabled ? colours.text_normal : colours.text_muted,
                      .hint =
                          Text((place == FieldLabel::InField ? name : field.hint).shown()).colour(colours.text_muted),
                      .char_limit = field.limit,
                      .password = field.password,
                      .margin = *field.icon ? MARGIN_WITH_ICON : FIELD_MARGIN,
                      .interactive = field.enabled};
  const Response response = edit.show(ui);
  if (takes_focus || (is_label_clicked && field.enabled)) response.request_focus();

  const Colour line = !field.error.empty()   ? colours.danger
                      : response.has_focus() ? colours.text_link
                                             : palette::faint(51);
  ui.painter().set(behind, frame_around(response.rect, line));
  if (*field.icon)
    paint_icon(ui.painter(), {response.rect.min.x + 19, response.rect.center().y}, field.icon, 16, colours.text_muted);
  if (!field.error.empty()) {
    ui.space(8);
    error_line(ui, field.error);
  }
  if (has_label) ui.space(16);
  const bool submitted =
      field.rows < 2 && had_focus && !composing && response.lost_focus() && ui.input().key_pressed(Key::Enter);
  // Selects the password, so that after a refusal the next one replaces it.
  if (submitted && field.password) ui.data().set(field.id, TextEditState{CursorRange{0, text::length(field.text)}});
  return {response, response.changed(), submitted};
}

FieldAnswer search_field(Ui& ui, const TextField& field) {
  take_words(ui.ctx(), field.id);
  return text_field(ui, field);
}

void copy_field(Ui& ui, const Caption& caption, std::string_view value) {
  constexpr float HEIGHT = 40, BUTTON = 28;
  const palette::Palette& colours = palette::current();
  if (!caption.empty()) field_label(ui, caption);
  const Rect rect = ui.allocate({ui.available_width(), HEIGHT}).rect;
  ui.painter().add(frame_around(rect, palette::faint(51)));
  const float room = rect.width() - 12 - BUTTON - 12;
  paint_line(ui, {rect.min.x + 12, rect.center().y}, value, fonts::plain(15), colours.text_normal, room);
  const Id id = ui.id().with("copy", value);
  const Vec2 at{rect.max.x - 6 - BUTTON / 2, rect.center().y};
  if (icon_button_at(ui, Rect::around(at, {BUTTON, BUTTON}), id, icons::COPY, {.tooltip = "Copy"}).clicked())
    ui.ctx().copy_text(std::string(value));
  if (!caption.empty()) ui.space(16);
}

}
