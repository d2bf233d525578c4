/*
 * Edits a guild's feature list in memory. Reading and setting raid alerts choose the feature by
 * the same COMMUNITY test, so what one sets the other finds.
 */
#include "discord/model/guild_features.h"

namespace discord::model {
namespace {

constexpr std::string_view ALERTS_OFF = "RAID_ALERTS_DISABLED", ALERTS_ON = "NON_COMMUNITY_RAID_ALERTS";

}

void set_feature(GuildSettings& guild, std::string_view name, bool is_on) {
  // Erasing drops duplicates too, and adding looks first, so repeating a call changes nothing.
  if (!is_on)
    std::erase(guild.features, name);
  else if (!has_feature(guild, name))
    guild.features.emplace_back(name);
}

bool raid_alerts_enabled(const GuildSettings& guild) {
  return has_feature(guild, feature::COMMUNITY) ? !has_feature(guild, ALERTS_OFF) : has_feature(guild, ALERTS_ON);
}

void set_raid_alerts(GuildSettings& guild, bool are_on) {
  if (has_feature(guild, feature::COMMUNITY))
    set_feature(guild, ALERTS_OFF, !are_on);
  else
    set_feature(guild, ALERTS_ON, are_on);
}

}
