/*
 * Lets the user pick a local day and time and stores it as the draft's `send_at`. Opening fills
 * the shared `ScheduleDialog` state with a channel and a proposed time. The per-frame draw shows
 * the modal while that state holds a channel, and clears it once the modal is no longer open.
 */
#include "ui/compose_tools/schedule_dialog.h"

#include <chrono>

#include "app/messages/drafts.h"
#include "app/toasts.h"
#include "text/format/local_time.h"
#include "ui/widgets/date_time_fields.h"
#include "ui/widgets/modal.h"

namespace ui::compose_tools {
namespace {

using namespace std::chrono;

constexpr uint32_t QUARTER = 15;  // minutes

struct ScheduleDialog {
  std::optional<Snowflake> channel;
  WallTime time;
};

}

void open_schedule_dialog(App& app, Snowflake channel) {
  constexpr int64_t AHEAD = 15 * 60 * 1000;
  const auto soon = format::to_local(format::now_ms() + AHEAD);
  if (!soon) return;
  // The first quarter of an hour after `soon`.
  const auto next =
      floor<minutes>(*soon) - minutes(floor<minutes>(*soon).time_since_epoch().count() % QUARTER) + minutes(QUARTER);
  app.state<ScheduleDialog>() = {channel, WallTime::of(next)};
}

void draw_schedule_dialog(App& app, Context& ctx) {
  auto& dialog = app.state<ScheduleDialog>();
  if (!dialog.channel) return;
  const auto answer = modal::show(ctx,
                                  {.id = "schedule_dialog",
                                   .title = "Schedule Message",
                                   .confirm = "Set Schedule",
                                   .width = 468,
                                   .foot = modal::Foot::Halves},
                                  [&](Ui& ui) { date_time_fields(ui, Id::of("schedule"), dialog.time); });
  if (answer == modal::Confirmed) {
    const auto at = dialog.time.unix_ms();
    // Returning here skips the reset below, so the dialog stays up with the rejected time for
    // correction.
    if (!at || *at <= format::now_ms()) return app::toast_error(app, "Pick a time in the future.");
    app::draft(app, *dialog.channel).send_at = *at;
  }
  if (answer != modal::Open) dialog = {};
}

}
