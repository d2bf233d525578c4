/*
 * Offers a set of choices as radio rows, cards or chips, and adds a colour swatch and a slider
 * that snaps to given stops. The three choosers walk the same ChoiceList, mark its current choice
 * and answer with the index clicked in this pass, or with nothing. They don't change the list, so
 * the caller has to store the answer for the next pass to show it. The slider works differently:
 * it writes the new value itself and answers whether it changed.
 */
#include "ui/widgets/choices.h"

#include <algorithm>
#include <cmath>

#include <fmt/format.h>

#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/widget_details.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/spoken_marks.h"

namespace ui {

Chosen choose_in_rows(Ui& ui, const ChoiceList& choices) {
  const palette::Palette& colours = palette::current();
  Chosen chosen;
  ui.scope([&](Ui& ui) {
    // Without gaps the rows touch, so no strip between two of them is dead to the pointer.
    ui.spacing().y = 0;
    for (size_t i = 0; i < choices.count; ++i) {
      const std::string_view text = choices.at(i).text.shown();
      const bool is_current = choices.current == i;
      const Response row = ui.allocate({ui.available_width(), 36}, Sense::clicks());
      if (is_lit(row)) ui.painter().rect(row.rect, CornerRadii::same(6), colours.bg_hover);
      const float middle = row.rect.center().y;
      paint_radio(ui.painter(), {row.rect.min.x + 14, middle}, is_current);
      // The caption begins at 34, behind the radio mark, and stops 4 before the right edge: a row
      // of 300 leaves it 262.
      paint_fitted_caption(ui, {row.rect.min.x + 34, middle}, LEFT_CENTER, text, fonts::medium(15),
                           colours.header_primary, row.rect.width() - 38);
      row.hand().describe(WidgetNode::Radio, text, is_current ? "on" : "off");
      // A click on the current choice gives no answer, so the caller hears of real changes only.
      if (row.clicked() && !is_current) chosen = i;
    }
  });
  return chosen;
}

Chosen choose_in_cards(Ui& ui, const ChoiceList& choices) {
  const palette::Palette& colours = palette::current();
  Chosen chosen;
  ui.scope([&](Ui& ui) {
    ui.spacing().y = 8;
    for (size_t i = 0; i < choices.count; ++i) {
      const std::string_view text = choices.at(i).text.shown();
      const bool is_current = choices.current == i;
      const Response row = list_row(ui, {.name = text,
                                         .height = 44,
                                         .selected = is_current,
                                         .kind = WidgetNode::Radio,
                                         .radius = 8,
                                         .fill = Shades{palette::faint(15), palette::faint(31)},
                                         .selected_fill = palette::faint(41)});
      // The mark's centre is also the start for the caption: 22 further right, at 44, it gets the
      // width minus 52 and so ends 8 before the card's edge.
      const Vec2 mark{row.rect.min.x + 22, row.rect.center().y};
      ui.painter().circle(mark, 9, {}, {2, is_current ? colours.header_primary : colours.interactive_normal});
      if (is_current) ui.painter().circle(mark, 5, colours.header_primary);
      paint_fitted_caption(ui, mark + Vec2{22, 0}, LEFT_CENTER, text, fonts::plain(15),
                           is_current ? colours.header_primary : colours.text_normal, row.rect.width() - 52);
      if (row.clicked() && !is_current) chosen = i;
    }
  });
  return chosen;
}

// The text is measured in the font that it is painted in, plus 12 of room on each side. The caller
// gets the response and decides what a click means.
Response chip(Ui& ui, const Caption& caption, bool selected) {
  constexpr float HEIGHT = 32;
  const palette::Palette& colours = palette::current();
  const FontSpec font = fonts::medium(14);
  const Response chip =
      ui.allocate({caption_size(ui.painter(), caption.shown(), font).x + 24, HEIGHT}, Sense::clicks());
  // The fill can be picked only after the allocation, since the hover state comes from the
  // response.
  const Colour fill = selected ? colours.accent : palette::faint(is_lit(chip) ? 41 : 20);
  ui.painter().rect(chip.rect, CornerRadii::same(HEIGHT / 2), fill);
  ui.painter().text(chip.rect.center(), CENTER, caption.shown(), font,
                    selected ? palette::WHITE : colours.header_primary);
  return chip.hand().describe(WidgetNode::Radio, caption.shown(), selected ? "on" : "off");
}

Chosen choose_in_chips(Ui& ui, const ChoiceList& choices) {
  Chosen chosen;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    // chip() stands first in the condition because it also draws: with the comparison in front,
    // the current chip would be skipped and vanish from the row.
    for (size_t i = 0; i < choices.count; ++i)
      if (chip(ui, choices.at(i).text, choices.current == i).clicked() && choices.current != i) chosen = i;
  });
  return chosen;
}

Response colour_swatch(Ui& ui, uint32_t rgb, Vec2 size, bool selected) {
  // Each cast keeps the lowest eight bits of its shift: 0x3366CC gives 0x33, 0x66 and 0xCC.
  const Colour fill{uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb), 255};
  const Response swatch = ui.allocate(size, Sense::clicks());
  ui.painter().rect(swatch.rect, CornerRadii::same(4), fill);
  // Brightness from 0 to 255, weighted by how strongly the eye sees each colour. Yellow (255, 255,
  // 0) reaches about 226 and gets a black check, pure red only about 76 and gets a white one.
  const bool is_bright = 0.299f * fill.r + 0.587f * fill.g + 0.114f * fill.b > 160;
  if (selected)
    paint_icon(ui.painter(), swatch.rect.center(), icons::CHECK, std::clamp(size.y * 0.55f, 9.f, 18.f),
               is_bright ? palette::black(255) : palette::WHITE);
  // Padded to six digits, so that pure blue reads #0000FF and not #FF.
  swatch.hand().describe(WidgetNode::Radio, fmt::format("#{:06X}", rgb), selected ? "on" : "off");
  speak_as(ui.ctx(), swatch, spoken_colour(rgb));
  return swatch;
}

namespace {

// Subtracts the smaller from the larger, as an unsigned difference below zero would wrap to a huge
// distance. Between two equally near stops the first wins: 15 with stops 10 and 20 gives index 0.
// The result is an index only if there are stops.
size_t nearest_stop(uint32_t value, std::span<const uint32_t> stops) {
  const auto distance = [value](uint32_t stop) { return stop > value ? stop - value : value - stop; };
  return size_t(std::ranges::min_element(stops, {}, distance) - stops.begin());
}

}

// Stops are spaced evenly by their index, whatever their values. A value between two stops is
// shown at the nearest one, but stays as it is until the user moves the slider.
bool stepped_slider(Ui& ui, const Caption& name, uint32_t& value, std::span<const uint32_t> stops,
                    FunctionRef<std::string(uint32_t)> text, bool compact) {
  if (stops.empty()) return false;
  constexpr float END = 12;
  const palette::Palette& colours = palette::current();
  const Response response = ui.allocate({ui.available_width(), compact ? 48.f : 62.f}, Sense::click_and_drag());
  const Rect& rect = response.rect;
  // END keeps the handle inside the region at both ends. At least one step is assumed, or a single
  // stop would divide zero by zero in x_of.
  const float left = rect.min.x + END, right = rect.max.x - END, steps = float(std::max<size_t>(stops.size() - 1, 1));

  const uint32_t before = value;
  if ((response.clicked() || response.down() || response.dragged()) && response.pointer_pos()) {
    const float share = std::clamp((response.pointer_pos()->x - left) / (right - left), 0.f, 1.f);
    // With five stops there are four steps, so a share of 0.6 gives 2.4 and picks index 2. The
    // limit matters for a single stop, where the share can round up to 1.
    value = stops[std::min(size_t(std::lround(share * steps)), stops.size() - 1)];
  }
  // Keys count from the stop nearest to the value and halt at the ends. The sum is signed, so one
  // step left from index 0 gives -1 and is clamped, not wrapped.
  if (const int keys = response.has_focus() ? take_sideways_steps(ui.input()) : 0)
    value = stops[size_t(std::clamp(int(nearest_stop(value, stops)) + keys, 0, int(stops.size()) - 1))];
  // Looked up again after the input, so that the handle and labels show the new value in the same
  // pass.
  const size_t current = nearest_stop(value, stops);
  const auto x_of = [&](size_t stop) { return std::lerp(left, right, float(stop) / steps); };
  const float x = x_of(current), y = rect.min.y + (compact ? 12 : 30);

  Painter& painter = ui.painter();
  painter.rect({{left, y - 4}, {right, y + 4}}, CornerRadii::same(4), palette::faint(61));
  // At the first stop the filled part is still 8 long, enough for its two rounded ends of radius
  // 4.
  painter.rect({{left, y - 4}, {std::max(left + 8, x), y + 4}}, CornerRadii::same(4), colours.accent);
  const auto label = [&](Vec2 at, Align2 align, size_t stop, const FontSpec& font, Colour colour) {
    painter.text(at, align, text(stops[stop]), font, colour);
  };
  if (compact) {
    for (size_t stop = 0; stop < stops.size(); ++stop) {
      painter.segment({x_of(stop), rect.min.y + 20}, {x_of(stop), rect.min.y + 26}, {1, palette::faint(102)});
      label({x_of(stop), rect.min.y + 38}, CENTER, stop, fonts::plain(12),
            stop == current ? colours.header_primary : colours.text_muted);
    }
  } else {
    label({left, y + 22}, LEFT_CENTER, 0, fonts::plain(12), colours.text_muted);
    label({right, y + 22}, RIGHT_CENTER, stops.size() - 1, fonts::plain(12), colours.text_muted);
    // The label follows the handle but stays 24 away from the ends. The inner maximum keeps the
    // upper limit from falling below the lower one on a narrow slider, which std::clamp doesn't
    // allow.
    label({std::clamp(x, left + 24, std::max(left + 24, right - 24)), rect.min.y + 9}, CENTER, current, fonts::bold(13),
          colours.header_primary);
  }
  painter.rect(Rect::around({x, y}, {10, 24}), CornerRadii::same(3), palette::WHITE, {1, palette::black(60)});
  response.hand().describe(WidgetNode::Slider, name.shown(), text(stops[current]));
  // The range is told in stop indices, while the description above carries the text of the value.
  add_range(ui.ctx(), response.id, {float(current), 0, float(stops.size() - 1)});
  return value != before;
}

}
