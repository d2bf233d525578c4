#include "ui/interactions/select_field.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/list_rows.h"

namespace ui::interactions {
namespace {

bool is_selected(const SelectInput& input, const SelectOption& option) {
  return std::ranges::find(input.selected, option.value) != input.selected.end();
}

std::string selected_labels(const SelectInput& input) {
  std::string labels;
  for (const SelectOption& option : input.options)
    if (is_selected(input, option)) labels += (labels.empty() ? "" : ", ") + option.label;
  return labels;
}

void close_list(Ui& ui, const SelectField& field) {
  field.is_open = false;
  ui.ctx().request_focus(field.id);
}

void choose(Ui& ui, const SelectField& field, const SelectOption& option) {
  SelectInput& input = field.input;
  if (std::erase(input.selected, option.value) > 0) return;
  if (input.max_values == 1) {
    input.selected = {option.value};
    close_list(ui, field);
  } else if (input.selected.size() < input.max_values) {
    input.selected.push_back(option.value);
  }
}

Response draw_box(Ui& ui, const SelectField& field) {
  const palette::Palette& colours = palette::current();
  const Rect rect = ui.allocate({ui.available_width(), 40}).rect;
  const Response box = ui.interact(rect, field.id, field.enabled ? Sense::clicks() : Sense::hover());
  ui.painter().rect(rect.grown(-1), CornerRadii::same(7), palette::black(colours.light ? 10 : 31),
                    {1, field.is_open ? colours.accent : palette::faint(51)});
  const std::string chosen = selected_labels(field.input);
  const std::string_view placeholder =
      field.placeholder.empty() ? i18n::translate("Make a selection") : field.placeholder;
  paint_line(ui, {rect.min.x + 12, rect.center().y}, chosen.empty() ? placeholder : chosen, fonts::medium(16),
             chosen.empty() ? colours.text_muted : colours.text_normal, rect.width() - 44);
  paint_icon(ui.painter(), {rect.max.x - 17, rect.center().y}, icons::CHEVRON_DOWN, 11, colours.interactive_normal);
  return box.hand().describe(WidgetNode::Select, field.label, chosen);
}

Response draw_option(Ui& ui, Id id, const SelectInput& input, const SelectOption& option) {
  const palette::Palette& colours = palette::current();
  const bool selected = is_selected(input, option), is_described = !option.description.empty();
  const Response row = list_row(ui, {.name = option.label,
                                     .id = id,
                                     .height = is_described ? 56.f : 40.f,
                                     .selected = selected,
                                     .kind = input.max_values > 1 ? WidgetNode::Checkbox : WidgetNode::Radio,
                                     .radius = 6,
                                     .inset = {2, 2},
                                     .selected_fill = colours.bg_hover});
  const Rect& rect = row.rect;
  const float left = rect.min.x + 10, room = rect.width() - 42;
  paint_line(ui, {left, is_described ? rect.min.y + 17 : rect.center().y}, option.label, fonts::bold(14),
             colours.header_primary, room);
  if (is_described)
    paint_line(ui, {left, rect.min.y + 39}, option.description, fonts::plain(14), colours.text_muted, room);
  if (selected) paint_icon(ui.painter(), {rect.max.x - 18, rect.center().y}, icons::CHECK, 12, colours.accent);
  return row;
}

// Down leads from the box into its options.
void draw_options(Ui& ui, const SelectField& field) {
  const Rows rows(ui, {.id = field.id.with("rows"), .name = field.label});
  if (ui.ctx().has_focus(field.id) && ui.input().consume(Key::ArrowDown)) ui.ctx().request_focus(field.id.with(0));
  for (size_t i = 0; const SelectOption& option : field.input.options)
    if (draw_option(ui, field.id.with(i++), field.input, option).clicked()) choose(ui, field, option);
}

}

void draw_select_field(Ui& ui, const SelectField& field) {
  constexpr float HIGHEST_LIST = 200;
  const palette::Palette& colours = palette::current();
  const bool is_toggled = draw_box(ui, field).clicked();
  if (is_toggled) {
    field.is_open = !field.is_open;
    ui.ctx().request_focus(field.id);  // so that the arrow keys start here, also after a click
  }
  if (!field.enabled) field.is_open = false;
  if (field.is_open && ui.input().consume(Key::Escape)) close_list(ui, field);  // and not the form, with all its text
  if (!field.is_open) return;
  ui.space(4);
  const Frame frame{.corners = CornerRadii::same(8), .fill = colours.bg_floating, .line = {1, colours.border}};
  const ScrollArea list{
      .id = field.id.with("options"), .max_size = {1e9f, HIGHEST_LIST}, .min_scrolled = {0, HIGHEST_LIST}};
  const Response shown = frame.show(ui, [&](Ui& ui) { list.show(ui, [&](Ui& ui) { draw_options(ui, field); }); });
  if (is_toggled) shown.scroll_to_me();
}

}
