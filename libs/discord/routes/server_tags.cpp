#include "discord/routes/server_tags.h"

#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Value fields_of(const TagSettings& settings) {
  return object({{"tag", settings.tag},
                 {"badge", settings.badge},
                 {"badge_color_primary", settings.colours.primary.transform(hex_colour)},
                 {"badge_color_secondary", settings.colours.secondary.transform(hex_colour)}});
}

}

Route<ManagedProfile> managed_profile(Snowflake guild) {
  return {Get, path("/guilds/{}/profile", guild)};
}

Route<ManagedProfile> change_tag_settings(Snowflake guild, const TagSettings& before, const TagSettings& after) {
  return {Patch, path("/guilds/{}/profile", guild), changed_fields(fields_of(before), fields_of(after))};
}

}
