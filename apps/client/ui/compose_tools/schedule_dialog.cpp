#include "ui/compose_tools/schedule_dialog.h"

#include <chrono>

#include "app/toasts.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/compose_tools/scheduled_send.h"
#include "ui/widgets/choices.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::compose_tools {
namespace {

using namespace std::chrono;

constexpr uint32_t QUARTER = 15, DAY = 24 * 60;  // minutes
constexpr float WIDTH = 420, GAP = 12;

struct ScheduleDialog {
  std::optional<Snowflake> channel;
  year_month_day date;
  uint32_t minutes = 0;  // after midnight
};

const std::vector<Choice<uint32_t>>& quarters_of_a_day() {
  static std::vector<Choice<uint32_t>> quarters;
  quarters.clear();  // the user's clock may have changed
  for (uint32_t minutes = 0; minutes < DAY; minutes += QUARTER)
    quarters.push_back({minutes, format::clock_time(minutes)});
  return quarters;
}

void draw_date(Ui& ui, year_month_day& date, float width) {
  const palette::Palette& colours = palette::current();
  field_label(ui, "Date", true);
  ui.scope([&](Ui& ui) {
    ui.style().text_size = 15;
    Visuals& visuals = ui.style().visuals;
    const auto restyle = [&](WidgetLook& look, Colour line) {
      look.fill = look.weak_fill = colours.input_bg;
      look.corners = CornerRadii::same(8);
      look.outline = {1, line};
      look.expansion = 0;
    };
    restyle(visuals.inactive, colours.border);
    restyle(visuals.hovered, colours.interactive_muted);
    restyle(visuals.active, colours.interactive_muted);
    restyle(visuals.open, colours.accent);
    const Response button = DateButton{.date = date, .id = Id::of("schedule_date"), .min_size = {width, 40}}.show(ui);
    paint_icon(ui.painter(), {button.rect.max.x - 16, button.rect.center().y}, icons::CALENDAR, 15,
               colours.interactive_normal);
  });
}

void draw_fields(Ui& ui, ScheduleDialog& dialog) {
  const float width = (WIDTH - GAP) / 2;
  ui.with_layout({Direction::LeftToRight, Align::Min}, [&](Ui& ui) {
    ui.spacing().x = GAP;
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      draw_date(ui, dialog.date, width);
    });
    ui.column([&](Ui& ui) {
      ui.set_width(width);
      field_label(ui, "Time", true);
      select_box(ui, Id::of("schedule_time"), dialog.minutes, quarters_of_a_day(),
                 {.width = width, .list_height = 260, .text_size = 15});
    });
  });
}

}

void open_schedule_dialog(App& app, Snowflake channel) {
  constexpr int64_t AHEAD = 15 * 60 * 1000;
  const auto soon = format::to_local(format::now_ms() + AHEAD);
  if (!soon) return;
  // The next quarter of an hour after that.
  const auto next =
      floor<minutes>(*soon) - minutes(floor<minutes>(*soon).time_since_epoch().count() % QUARTER) + minutes(QUARTER);
  const auto day = floor<days>(next);
  app.state<ScheduleDialog>() = {channel, year_month_day(day), uint32_t((next - day).count())};
}

void draw_schedule_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<ScheduleDialog>();
  if (!dialog.channel) return;
  const auto answer = modal::show(ctx,
                                  {.id = "schedule_dialog",
                                   .title = "Schedule Message",
                                   .confirm = "Set Schedule",
                                   .width = WIDTH + 48,
                                   .foot = modal::Foot::Halves},
                                  [&](Ui& ui) { draw_fields(ui, dialog); });
  if (answer == modal::Confirmed) {
    const auto at = format::from_local(local_days(dialog.date) + minutes(dialog.minutes));
    if (!at || *at <= format::now_ms()) return app::toast_error(app, "Pick a time in the future.");
    app.state<ScheduledSend>() = {dialog.channel, *at};
  }
  if (answer != modal::Open) dialog = {};
}

}
