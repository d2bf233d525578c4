/*
 * Shows a date button and a list of times side by side, and converts between local time and its
 * parts. The two drawing functions write straight into the caller's WallTime, each under an id
 * derived from the given one. WallTime::of takes a local time apart, and unix_ms puts it together
 * again, which can fail.
 */
#include "ui/widgets/date_time_fields.h"

#include <vector>

#include "style/palette.h"
#include "text/format/time_texts.h"
#include "toolkit/date_language.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"

namespace ui {
namespace {

constexpr uint32_t QUARTER = 15, DAY = 24 * 60;  // minutes

std::string time_text(uint32_t minutes, const DateTimeLook& look) {
  return look.has_padded_hours ? format::padded_clock_time(minutes) : format::clock_time(minutes);
}

// Gives 1440 / 15 = 96 choices, from 0 to 1425, which is 23:45.
std::vector<Choice<uint32_t>> quarters_of_a_day(const DateTimeLook& look) {
  std::vector<Choice<uint32_t>> quarters;
  quarters.reserve(DAY / QUARTER);
  for (uint32_t minutes = 0; minutes < DAY; minutes += QUARTER) quarters.push_back({minutes, time_text(minutes, look)});
  return quarters;
}

void draw_date(Ui& ui, Id id, std::chrono::year_month_day& date, const DateTimeLook& look) {
  const palette::Palette& colours = palette::current();
  field_label(ui, look.date_label, true);
  ui.style().text_size = look.text_size;
  Visuals& visuals = ui.style().visuals;
  const auto restyle = [&](WidgetLook& widget, Colour line) {
    widget.fill = colours.input_bg;
    widget.corners = CornerRadii::same(7);
    widget.outline = {1, line};
    widget.expansion = -1;  // like the border of the select box beside it
  };
  // All three states are restyled, or the button would change its shape and fill when hovered or
  // pressed.
  restyle(visuals.inactive, colours.border);
  restyle(visuals.hovered, colours.interactive_muted);
  restyle(visuals.active, colours.interactive_muted);
  // Set before the button is shown, so that it follows the current locale in every pass.
  toolkit::set_date_language(ui.ctx(), i18n::current_locale());
  const Rect button = DateButton{.date = date, .id = id, .min_size = {ui.available_width(), look.height}}.show(ui).rect;
  if (look.has_calendar_icon)
    paint_icon(ui.painter(), {button.max.x - 16, button.center().y}, icons::CALENDAR, 15, colours.interactive_normal);
}

// The list holds quarter hours only. A time such as 557 minutes, 9:17, matches none of them, so
// its text is passed as the placeholder.
void draw_time(Ui& ui, Id id, uint32_t& minutes, const DateTimeLook& look) {
  field_label(ui, look.time_label, true);
  select_box(ui, id, minutes, quarters_of_a_day(look),
             {.list_height = 260,
              .button_height = look.height,
              .text_size = look.text_size,
              .placeholder = time_text(minutes, look)});
}

}

WallTime WallTime::of(std::chrono::local_seconds time) {
  // Rounds down, also for times before 1970, so the rest is never negative. 09:17:45 becomes 557
  // minutes; the seconds are dropped.
  const auto day = floor<std::chrono::days>(time);
  return {std::chrono::year_month_day(day), uint32_t(floor<std::chrono::minutes>(time - day).count())};
}

std::optional<int64_t> WallTime::unix_ms() const {
  // From 1440 on, the sum would silently run into the next day.
  if (minutes >= DAY) return {};
  return format::from_local(std::chrono::local_days(date) + std::chrono::minutes(minutes));
}

void date_time_fields(Ui& ui, Id id, WallTime& time, const DateTimeLook& look) {
  constexpr float GAP = 12;
  // Both columns get half of what the gap leaves: 412 gives 200 each.
  const float width = (ui.available_width() - GAP) / 2;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing().x = GAP;
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      draw_date(ui, id.with("date"), time.date, look);
    });
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      draw_time(ui, id.with("time"), time.minutes, look);
    });
  });
}

}
