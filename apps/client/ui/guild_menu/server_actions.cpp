#include "ui/guild_menu/server_actions.h"

#include "store/guilds.h"
#include "store/permissions.h"
#include "store/users.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/invite/invite_dialog.h"
#include "ui/server/server_dialogs.h"
#include "ui/server_events/event_form.h"
#include "ui/server_events/event_wizard.h"
#include "ui/widgets/icons.h"

namespace ui::guild_menu {

MenuItems invite_items(App& app, Snowflake guild) {
  if (!store::guild_permissions(app.store(), guild).has(CREATE_INSTANT_INVITE)) return {};
  return {{.label = "Invite to Server",
           .action = [=](App& app) { invite::open_for_server(app, guild); },
           .icon = icons::INVITE}};
}

MenuItems create_items(App& app, Snowflake guild) {
  const Permissions mine = store::guild_permissions(app.store(), guild);
  const auto create = [=](ChannelType type) {
    return [=](App& app) { server::open_create_channel(app, guild, type); };
  };
  MenuItems items;
  if (mine.has(MANAGE_CHANNELS))
    items = {{.label = "Create Channel", .action = create(ChannelType::Text), .icon = icons::ADD},
             {.label = "Create Category", .action = create(ChannelType::Category), .icon = icons::FOLDER}};
  if (server_events::can_create_events(app.store(), guild))
    items.push_back({.label = "Create Event",
                     .action = [=](App& app) { server_events::open_wizard(app, guild); },
                     .icon = icons::CALENDAR});
  return items;
}

MenuItem privacy_item(Snowflake guild) {
  return {.label = "Privacy Settings",
          .action = [=](App& app) { open_privacy_settings(app, guild); },
          .icon = icons::SHIELD};
}

MenuItem server_profile_item(Snowflake guild) {
  return {.label = "Edit Per-server Profile",
          .action = [=](App& app) { server::open_server_profile(app, guild); },
          .icon = icons::EDIT};
}

MenuItems leave_items(App& app, Snowflake guild) {
  const auto owner = store::guild(app.store(), guild)->owner_id;
  if (owner && store::is_me(app.store(), *owner)) return {};
  return {{.label = "Leave Server",
           .action = [=](App& app) { server::ask_to_leave(app, guild); },
           .icon = icons::LEAVE,
           .danger = true}};
}

}
