#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "discord/model/guild_profile.h"

// A guild's tag, which its members may wear beside their names, as its managers edit it.
namespace discord::model {

struct BadgeColours {
  std::optional<uint32_t> primary, secondary;  // 0xRRGGBB; none: the badge's own
  auto operator<=>(const BadgeColours&) const = default;
};

struct TagSettings {
  std::optional<std::string> tag;  // none: the guild has no tag
  std::optional<uint8_t> badge;
  BadgeColours colours;
  bool operator==(const TagSettings&) const = default;
};

struct ManagedProfile {
  GuildProfile profile;
  TagSettings settings;
  bool is_public = false;
};

std::optional<uint32_t> parse_hex_colour(std::string_view);  // six digits, with or without "#"
std::string hex_colour(uint32_t rgb);                        // "#00ff7f"

std::string tag_badge_url(Snowflake guild, std::string_view hash);  // empty without a hash

bool read(json::Reader&, ManagedProfile&);

}
