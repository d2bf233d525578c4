#include "discord/routes/server_tags.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<ManagedProfile> managed_profile(Snowflake guild) {
  return {Get, path("/guilds/{}/profile", guild)};
}

Route<ManagedProfile> set_tag_settings(Snowflake guild, const TagSettings& settings) {
  return {Patch, path("/guilds/{}/profile", guild),
          object({{"tag", settings.tag},
                  {"badge", settings.badge},
                  {"badge_color_primary", settings.colours.primary.transform(hex_colour)},
                  {"badge_color_secondary", settings.colours.secondary.transform(hex_colour)}})};
}

}
