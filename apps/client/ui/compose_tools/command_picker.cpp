#include "ui/compose_tools/command_picker.h"

#include <algorithm>
#include <set>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/connections/platforms.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/tooltips.h"

namespace ui::compose_tools {
namespace {

constexpr float RAIL = 52, EDGE = 8, ROW = 50, HEADING = 26;
constexpr float LEAST_ABOVE = 80;  // keeps the title bar and the channel's header free

const std::string& application_of(const CommandEntry& entry) {
  return entry.command->application.name;
}

void paint_application_icon(Ui& ui, Vec2 center, const CommandEntry& entry) {
  using connections::Ground;
  const palette::Palette& colours = palette::current();
  const std::string icon = application_icon_url(entry.command->application);
  const std::string mark =
      entry.connection.empty()
          ? ""
          : connections::platform_mark(ui.ctx(), entry.connection, colours.light ? Ground::White : Ground::Card);
  if (!mark.empty()) {
    Image{.uri = mark}.paint(ui, Rect::around(center, {20, 20}));
  } else if (!icon.empty()) {
    Image{.uri = icon, .corners = CornerRadii::same(12)}.paint(ui, Rect::around(center, {24, 24}));
  } else if (entry.command->record || !entry.connection.empty()) {
    ui.painter().circle(center, 12, colours.accent);
  } else {
    ui.painter().rect(Rect::around(center, {22, 22}), CornerRadii::same(5), colours.interactive_normal);
    ui.painter().text(center, CENTER, "/", fonts::bold(14), colours.bg_floating);
  }
}

void draw_rail(Ui& ui, const Rect& rail, const CommandPicker& picker) {
  constexpr float SIDE = 32, STEP = 40;
  ui.painter().rect(rail, {.nw = 8, .sw = 8}, palette::current().bg_tertiary);
  std::set<std::string_view> shown;
  for (const CommandEntry& entry : picker.all) {
    const std::string& name = application_of(entry);
    const float top = rail.min.y + 12 + STEP * float(shown.size());
    if (top + SIDE > rail.max.y - 4) return;
    if (!shown.insert(name).second) continue;
    const Rect square = Rect::from_size({rail.center().x - SIDE / 2, top}, {SIDE, SIDE});
    const Response button = ui.interact(square, Id::of("apps_rail", name), {.click = true});
    const bool is_filter = picker.application == name;
    if (is_filter || is_lit(button))
      ui.painter().rect(square.grown(3), CornerRadii::same(8), palette::faint(is_filter ? 41 : 20));
    paint_application_icon(ui, square.center(), entry);
    tooltip(button.hand(), name).describe(WidgetNode::Button, name);
    if (!button.clicked()) continue;
    picker.application = is_filter ? std::nullopt : std::optional(name);
    picker.selected = 0;
    ui.ctx().request_redraw();
  }
}

void paint_required_options(Ui& ui, const SlashCommand& command, Vec2 left_top, float right) {
  const FontSpec font = fonts::plain(12);
  for (const CommandOption& option : command.options) {
    if (!option.required) continue;
    const Rect chip = Rect::from_size(left_top, {text_width(ui, option.name, font) + 10, 18});
    if (chip.max.x > right) return;
    ui.painter().rect(chip, CornerRadii::same(4), palette::faint(31));
    paint_line(ui, {chip.min.x + 5, chip.center().y}, option.name, font, palette::current().text_normal);
    left_top.x = chip.max.x + 4;
  }
}

Response draw_row(Ui& ui, const Rect& row, const CommandEntry& entry, bool is_selected) {
  const palette::Palette& colours = palette::current();
  const SlashCommand& command = *entry.command;
  const std::string name = command_display_name(command);
  const Id id = Id::of("command_row", command.application.name, name, entry.connection, entry.insert);
  const Response response = ui.interact(row, id, {.click = true});
  if (is_selected) ui.painter().rect(row, CornerRadii::same(6), colours.bg_selected);
  paint_application_icon(ui, {row.min.x + 20, row.center().y}, entry);

  const FontSpec small = fonts::plain(12);
  constexpr float NARROW = 360;  // below this width only the heading names the application
  const std::string source =
      row.width() < NARROW ? "" : cut_to_width(ui, command.application.name, small, row.width() / 4);
  const float source_left = row.max.x - 10 - text_width(ui, source, small);
  paint_line(ui, {source_left, row.center().y}, source, small, colours.text_muted);

  const float left = row.min.x + 44, right = source_left - 12;
  const Rect title =
      paint_line(ui, {left, row.min.y + 16}, name, fonts::bold(14), colours.header_primary, right - left);
  paint_required_options(ui, command, {title.max.x + 8, row.min.y + 7}, right);
  paint_line(ui, {left, row.min.y + 35}, command.description, fonts::plain(12.5f), colours.text_muted, right - left);
  return response.hand().describe(WidgetNode::Button, name, command.description);
}

std::optional<size_t> draw_command_list(Ui& ui, const CommandPicker& picker) {
  const CommandEntries& entries = picker.matches;
  const bool pointer_moved = ui.input().pointer.delta != Vec2{};
  const Vec2 start = ui.cursor();
  const float width = ui.available_width();
  std::optional<size_t> clicked;
  float height = 0;
  for (size_t i = 0; i < entries.size(); ++i) {
    const float above = i == 0 || application_of(entries[i]) != application_of(entries[i - 1]) ? HEADING : 0;
    const Rect whole = Rect::from_size(start + Vec2{0, height}, {width, above + ROW});
    height += whole.height();
    if (picker.by_keys && i == picker.selected) ui.scroll_to(whole);
    if (!ui.is_visible(whole)) continue;
    if (above > 0)
      paint_line(ui, whole.min + Vec2{0, 14}, application_of(entries[i]), fonts::bold(12),
                 palette::current().header_secondary, width);
    const Response row = draw_row(ui, {whole.min + Vec2{0, above}, whole.max}, entries[i], i == picker.selected);
    if (i == picker.selected) speak_choice(ui.ctx(), row, command_display_name(*entries[i].command));
    if (row.hovered() && pointer_moved) picker.selected = i;
    if (row.clicked()) clicked = i;
  }
  ui.allocate({width, height});
  return clicked;
}

}

PickerAnswer draw_command_picker(Context& ctx, const CommandPicker& picker) {
  const palette::Palette& colours = palette::current();
  const float bottom = picker.above.min.y - EDGE;
  const float wanted = std::clamp(float(picker.matches.size()) * ROW + 120, 140.f, 420.f);
  const Rect rect{{picker.above.min.x, std::max(LEAST_ABOVE, bottom - wanted)}, {picker.above.max.x, bottom}};
  const Rect list = Rect{rect.min + Vec2{RAIL, 0}, rect.max}.grown(-EDGE);
  PickerAnswer answer{.rect = rect, .clicked = {}};
  const Area area{.id = Id::of("command_picker"), .order = Order::Foreground, .pos = rect.min};
  area.show(ctx, [&](Ui& ui) {
    ui.allocate(rect.size(), {.click = true});
    ui.painter().rect(rect, CornerRadii::same(8), colours.bg_floating, {1, colours.border});
    draw_rail(ui, {rect.min, {rect.min.x + RAIL, rect.max.y}}, picker);
    ui.child({.rect = list}, [&](Ui& ui) {
      ui.spacing() = {};
      if (picker.matches.empty()) {
        ui.space(20);
        label(ui, picker.notice, fonts::plain(14), colours.text_muted);
        return;
      }
      const ScrollArea room{.id = Id::of("command_rows"), .max_size = list.size(), .animated = false};
      room.show(ui, [&](Ui& ui) { answer.clicked = draw_command_list(ui, picker); });
    });
  });
  return answer;
}

}
