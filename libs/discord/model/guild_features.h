#pragma once

#include <string_view>

#include "discord/model/guild_settings.h"

// The features that a guild's managers switch on and off, and the settings that a community must have.
namespace discord::model {

namespace feature {
inline constexpr std::string_view COMMUNITY = "COMMUNITY", DISCOVERABLE = "DISCOVERABLE";
inline constexpr std::string_view RULES_GATE = "MEMBER_VERIFICATION_GATE_ENABLED";
inline constexpr std::string_view MANUAL_APPROVAL = "MEMBER_VERIFICATION_MANUAL_APPROVAL";
}

inline constexpr uint8_t VERIFIED_EMAIL_LEVEL = 1;  // of verification_level
inline constexpr uint8_t FILTER_ALL_MEMBERS = 2;    // of explicit_content_filter

void set_feature(GuildSettings&, std::string_view name, bool is_on);

// A community has raid alerts unless a feature turns them off, any other guild only if a feature turns them on.
bool raid_alerts_enabled(const GuildSettings&);
void set_raid_alerts(GuildSettings&, bool are_on);

}
