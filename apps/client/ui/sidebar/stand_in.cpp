/*
 * Draws a plain rail and channel list straight from the store, with nothing kept between frames. A
 * click on a tile or row is handed to app.later, which opens the guild or channel, and the channel
 * list then follows app::place.
 */
#include "app/navigation.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/palette.h"
#include "ui/sidebar/channel_sidebar.h"
#include "ui/sidebar/server_rail.h"
#include "ui/sidebar/user_panel.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {

void draw_rail(App& app, Ui& ui) {
  // An empty guild stands for the direct messages: draw_channel_sidebar lists the conversations
  // when the current place has no guild.
  const auto tile = [&](std::string_view name, std::optional<Snowflake> guild) {
    const Response place = ui.allocate({72, 48}, Sense::clicks());
    paint_server_icon(ui, Rect::around(place.rect.center(), {40, 40}), "", name);
    if (place.clicked()) app.later([=](App& app) { app::open_guild(app, guild); });
  };
  tile("DM", {});
  for (const Snowflake id : app.store()->guild_order) tile(store::guild(app.store(), id)->name, id);
}

void draw_channel_sidebar(App& app, Ui& ui) {
  const auto guild = app::place(app).guild;
  const auto row = [&](Snowflake id) {
    if (ui.selectable(app::place(app).channel == id, store::channel_name(app.store(), id)).clicked())
      app.later([=](App& app) { app::open_channel(app, id); });
  };
  // A guild without an entry in guild_channels gives an empty list.
  if (!guild) {
    for (const Snowflake id : store::conversations(app.store())) row(id);
  } else if (const auto channels = app.store()->guild_channels.find(*guild);
             channels != app.store()->guild_channels.end()) {
    for (const Snowflake id : channels->second) row(id);
  }
}

float user_panel_height(App&) {
  return 58;
}

void draw_user_panel(App&, Context&, const Rect&) {}

}
