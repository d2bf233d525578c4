#include <ctime>

#include "base/text/dates.h"
#include "toolkit/date_language.h"
#include "toolkit/pickers.h"
#include "toolkit/region.h"
#include "toolkit/translate.h"

namespace toolkit {

namespace {

using std::chrono::days, std::chrono::months, std::chrono::years;
using std::chrono::sys_days, std::chrono::weekday, std::chrono::year_month, std::chrono::year_month_day;
using text::DateLength;

constexpr float CELL = 32;

// The calendar is open as long as this exists in the store.
struct Calendar {
  year_month shown;
};

struct DateLanguage {
  std::string locale = "en";
};

std::string written(Ui& ui, const year_month_day& date, DateLength length) {
  const std::string& locale = ui.data().get_or_insert<DateLanguage>(Id::of("date_language")).locale;
  return text::date(locale, length, std::chrono::local_days(date));
}

year_month_day today() {
  const std::time_t now = std::time(nullptr);
  std::tm time{};
  localtime_r(&now, &time);
  return {std::chrono::year(time.tm_year + 1900), std::chrono::month(unsigned(time.tm_mon + 1)),
          std::chrono::day(unsigned(time.tm_mday))};
}

bool draw_arrow(Ui& ui, const char* sign, std::string_view what) {
  const Response arrow = ui.allocate({CELL, CELL}, Sense::clicks());
  const Visuals& visuals = ui.region().style->visuals;
  if (arrow.hovered()) ui.painter().rect(arrow.rect, CornerRadii::same(6), visuals.hovered.fill);
  ui.painter().text(arrow.rect.center(), CENTER, sign, {18}, visuals.noninteractive.foreground.colour);
  return arrow.hand().describe(WidgetNode::Button, what).clicked();
}

// Year and month, with arrows for both.
void draw_header(Ui& ui, year_month& shown) {
  ui.row([&](Ui& ui) {
    if (draw_arrow(ui, "«", translate(ui.ctx(), "Previous year"))) shown -= years(1);
    if (draw_arrow(ui, "‹", translate(ui.ctx(), "Previous month"))) shown -= months(1);
    const Rect title = ui.allocate({3 * CELL, CELL}).rect;
    ui.painter().text(title.center(), CENTER, written(ui, shown / 1, DateLength::MonthAndYear), {14},
                      ui.region().style->visuals.noninteractive.foreground.colour);
    if (draw_arrow(ui, "›", translate(ui.ctx(), "Next month"))) shown += months(1);
    if (draw_arrow(ui, "»", translate(ui.ctx(), "Next year"))) shown += years(1);
  });
}

bool draw_day(Ui& ui, const year_month_day& day, const year_month& shown, const year_month_day& chosen) {
  const Response cell = ui.allocate({CELL, CELL}, Sense::clicks());
  const Visuals& visuals = ui.region().style->visuals;
  const Rect box = cell.rect.grown(-2);
  if (day == chosen)
    ui.painter().rect(box, CornerRadii::same(6), visuals.selection_fill);
  else if (cell.hovered())
    ui.painter().rect(box, CornerRadii::same(6), visuals.hovered.fill);
  else if (day == today())
    ui.painter().rect(box.grown(-1), CornerRadii::same(5), {}, {1, visuals.noninteractive.outline.colour});
  const bool is_weekend = weekday(sys_days(day)).iso_encoding() >= 6;
  const bool is_outside = year_month(day.year(), day.month()) != shown;
  const Colour plain = is_weekend && day != chosen ? visuals.hyperlink : visuals.noninteractive.foreground.colour;
  const std::string number = std::to_string(unsigned(day.day()));
  ui.painter().text(cell.rect.center(), CENTER, number, {13}, is_outside ? plain.scaled(0.75f) : plain);
  return cell.hand().describe(WidgetNode::Button, written(ui, day, DateLength::Long)).clicked();
}

// Always shows six weeks, so that the calendar keeps its height.
bool draw_calendar(Ui& ui, year_month& shown, year_month_day& date) {
  ui.spacing() = {};
  draw_header(ui, shown);
  const sys_days first = shown / 1;
  sys_days day = first - days(weekday(first).iso_encoding() - 1);
  ui.row([&](Ui& ui) {
    for (int i = 0; i < 7; ++i)
      ui.painter().text(ui.allocate({CELL, 24}).rect.center(), CENTER,
                        written(ui, day + days(i), DateLength::WeekdayOverCalendar), {12},
                        ui.region().style->visuals.noninteractive.foreground.colour.scaled(0.7f));
  });
  bool chosen = false;
  for (int week = 0; week < 6; ++week)
    ui.row([&](Ui& ui) {
      for (int i = 0; i < 7; ++i, day += days(1)) {
        if (!draw_day(ui, day, shown, date)) continue;
        date = day;
        chosen = true;
      }
    });
  return chosen;
}

}

void set_date_language(Context& ctx, std::string_view locale) {
  ctx.data().set(Id::of("date_language"), DateLanguage{std::string(locale)});
}

Response DateButton::show(Ui& ui) const {
  Response button = Button{.text = written(ui, date, DateLength::Short), .min_size = min_size}.show(ui);
  button.hand();
  Store& store = ui.data();
  const Id popup = (id.value ? id : button.id).with("calendar");
  auto calendar = store.get<Calendar>(popup);
  if (button.clicked()) {
    if (calendar) {
      store.remove<Calendar>(popup);
      return button;
    }
    calendar = Calendar{year_month(date.year(), date.month())};
  }
  if (!calendar) return button;

  bool chosen = false;
  const Response shown =
      show_below(ui, popup, button.rect, [&](Ui& ui) { chosen = draw_calendar(ui, calendar->shown, date); });
  if (chosen) button.mark_changed();
  if (chosen || is_dismissed(ui, button.rect, shown.rect))
    store.remove<Calendar>(popup);
  else
    store.set(popup, *calendar);
  return button;
}

}
