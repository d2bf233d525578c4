#include "ui/widgets/choices.h"

#include <algorithm>
#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/emoji_text.h"

namespace ui {

Chosen choose_in_rows(Ui& ui, const ChoiceList& choices) {
  const palette::Palette& colours = palette::current();
  Chosen chosen;
  ui.scope([&](Ui& ui) {
    ui.spacing().y = 0;
    for (size_t i = 0; i < choices.count; ++i) {
      const std::string_view text = choices.at(i).text.shown();
      const Response row = ui.allocate({ui.available_width(), 36}, Sense::clicks());
      const float middle = row.rect.center().y;
      if (row.hovered()) ui.painter().rect(row.rect, CornerRadii::same(6), colours.bg_hover);
      paint_radio(ui.painter(), {row.rect.min.x + 14, middle}, choices.current == i);
      ui.painter().text({row.rect.min.x + 34, middle}, LEFT_CENTER, text, fonts::medium(15), colours.header_primary);
      row.hand().describe(WidgetNode::Radio, text, choices.current == i ? "on" : "off");
      if (row.clicked() && choices.current != i) chosen = i;
    }
  });
  return chosen;
}

Chosen choose_in_chips(Ui& ui, const ChoiceList& choices) {
  constexpr float HEIGHT = 32;
  const palette::Palette& colours = palette::current();
  Chosen chosen;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {8, 8};
    for (size_t i = 0; i < choices.count; ++i) {
      const std::string_view text = choices.at(i).text.shown();
      const bool is_current = choices.current == i;
      const float width = caption_size(ui.painter(), text, fonts::medium(14)).x + 24;
      const Response chip = ui.allocate({width, HEIGHT}, Sense::clicks());
      const Colour fill = is_current ? colours.accent : palette::faint(chip.hovered() ? 51 : 31);
      ui.painter().rect(chip.rect, CornerRadii::same(HEIGHT / 2), fill);
      ui.painter().text(chip.rect.center(), CENTER, text, fonts::medium(14),
                        is_current ? palette::WHITE : colours.header_primary);
      chip.hand().describe(WidgetNode::Radio, text, is_current ? "on" : "off");
      if (chip.clicked() && !is_current) chosen = i;
    }
  });
  return chosen;
}

Chosen choose_in_tabs(Ui& ui, const ChoiceList& choices) {
  const palette::Palette& colours = palette::current();
  Chosen chosen;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 24;
    for (size_t i = 0; i < choices.count; ++i) {
      const std::string_view text = choices.at(i).text.shown();
      const bool is_current = choices.current == i;
      const Response tab = ui.allocate({caption_size(ui.painter(), text, fonts::bold(15)).x, 34}, Sense::clicks());
      ui.painter().text({tab.rect.min.x, tab.rect.center().y - 2}, LEFT_CENTER, text, fonts::bold(15),
                        is_current || tab.hovered() ? colours.header_primary : colours.interactive_normal);
      if (is_current)
        ui.painter().rect({{tab.rect.min.x, tab.rect.max.y - 2}, tab.rect.max}, CornerRadii::same(1), colours.accent);
      tab.hand().describe(WidgetNode::Radio, text, is_current ? "on" : "off");
      if (tab.clicked() && !is_current) chosen = i;
    }
  });
  return chosen;
}

namespace {

size_t nearest_stop(uint32_t value, std::span<const uint32_t> stops) {
  const auto distance = [value](uint32_t stop) { return stop > value ? stop - value : value - stop; };
  return size_t(std::ranges::min_element(stops, {}, distance) - stops.begin());
}

}

bool stepped_slider(Ui& ui, uint32_t& value, std::span<const uint32_t> stops, FunctionRef<std::string(uint32_t)> text,
                    bool compact) {
  if (stops.empty()) return false;
  constexpr float END = 12;
  const palette::Palette& colours = palette::current();
  const Response response = ui.allocate({ui.available_width(), compact ? 48.f : 62.f}, Sense::click_and_drag());
  const Rect& rect = response.rect;
  const float left = rect.min.x + END, right = rect.max.x - END, steps = float(std::max<size_t>(stops.size() - 1, 1));

  const uint32_t before = value;
  if ((response.clicked() || response.down() || response.dragged()) && response.pointer_pos()) {
    const float share = std::clamp((response.pointer_pos()->x - left) / (right - left), 0.f, 1.f);
    value = stops[std::min(size_t(std::lround(share * steps)), stops.size() - 1)];
  }
  const size_t current = nearest_stop(value, stops);
  const auto x_of = [&](size_t stop) { return std::lerp(left, right, float(stop) / steps); };
  const float x = x_of(current), y = rect.min.y + (compact ? 12 : 30);

  Painter& painter = ui.painter();
  painter.rect({{left, y - 4}, {right, y + 4}}, CornerRadii::same(4), palette::faint(61));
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
    label({left, rect.min.y + 22 - 8}, LEFT_CENTER, 0, fonts::plain(12), colours.text_muted);
    label({right, rect.min.y + 22 - 8}, RIGHT_CENTER, stops.size() - 1, fonts::plain(12), colours.text_muted);
    label({std::clamp(x, left + 24, std::max(left + 24, right - 24)), rect.min.y + 9}, CENTER, current, fonts::bold(13),
          colours.header_primary);
  }
  painter.rect(Rect::around({x, y}, {10, 24}), CornerRadii::same(3), palette::WHITE, {1, palette::black(60)});
  response.hand().describe(WidgetNode::Slider, "", text(stops[current]));
  return value != before;
}

}
