/*
 * Draws a row that counts a guild's upcoming events and opens their list when clicked; with none
 * it returns before allocating, so it leaves no gap.
 */
#include "ui/sidebar/events_row.h"

#include <string>

#include "store/scheduled_events.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/server_events/event_wizard.h"
#include "ui/sidebar/channel_rows.h"
#include "ui/widgets/icons.h"

namespace ui::sidebar {

void draw_events_row(App& app, Ui& ui, Snowflake guild) {
  const size_t count = store::upcoming_events(app.store(), guild).size();
  if (count == 0) return;
  const Rect rect = ui.allocate({ui.available_width(), channel_row_height()}).rect;
  const Response row =
      channel_row(ui, rect, Id::of("events_row"), {.name = i18n::translate("Events")}, icons::CALENDAR);
  ui.painter().text({rect.max.x - 18, rect.center().y}, RIGHT_CENTER, std::to_string(count), fonts::bold(12),
                    palette::current().text_muted);
  // The guild is captured by value, as the list may open after this function has returned.
  if (row.hand().clicked()) app.later([=](App& app) { server_events::open_list(app, guild); });
}

}
