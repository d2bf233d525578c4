#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/table.h"
#include "discord/model/snowflake.h"

// A guild as its managers see it. The store's Guild holds only what every member needs.
namespace discord::model {

struct GuildSettings {
  std::string name, description;
  std::string icon, banner, splash;  // a hash; in an edited copy also the "data:" address of a new picture
  std::vector<std::string> features;
  std::string preferred_locale;
  std::optional<Snowflake> system_channel_id, afk_channel_id;
  std::optional<Snowflake> rules_channel_id, public_updates_channel_id, safety_alerts_channel_id;
  uint64_t system_channel_flags = 0;
  uint32_t afk_timeout = 300;  // seconds
  uint8_t default_message_notifications = 0, verification_level = 0, explicit_content_filter = 0;
  uint8_t mfa_level = 0;  // has a route of its own
  bool premium_progress_bar_enabled = false;

  bool operator==(const GuildSettings&) const = default;
};

struct GuildCounts {
  uint64_t members = 0, online = 0, boosts = 0, premium_tier = 0;
  bool is_partnered = false;
};

struct WidgetSettings {
  bool enabled = false;
  std::optional<Snowflake> channel_id;  // where the widget's invite leads
  static const json::Table table;
};

struct VanityUrl {
  std::string code;
  uint64_t uses = 0;
  static const json::Table table;
};

bool has_feature(const GuildSettings&, std::string_view exact);

bool read(json::Reader&, GuildSettings&);
bool read(json::Reader&, GuildCounts&);

}
