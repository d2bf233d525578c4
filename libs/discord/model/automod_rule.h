#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json/table.h"
#include "base/json/value.h"
#include "discord/model/snowflake.h"

namespace discord::model {

namespace automod_trigger {
inline constexpr uint8_t CUSTOM_WORDS = 1, SPAM = 3, FLAGGED_WORDS = 4, MENTION_SPAM = 5;
}

namespace automod_action {
inline constexpr uint8_t BLOCK_MESSAGE = 1, SEND_ALERT = 2, TIME_OUT = 3;
}

// What AutoMod does about a message. The type decides which of the other fields count.
struct AutoModAction {
  uint8_t type = 0;
  std::string custom_message{};
  std::optional<Snowflake> alert_channel{};
  uint32_t timeout_seconds = 60;
  json::Value other_metadata{};  // of a type that we don't know; it goes back as it came

  bool operator==(const AutoModAction&) const = default;
};

struct AutoModRule {
  std::optional<Snowflake> id{};  // none: not created yet
  std::string name{};
  uint8_t trigger = 0;
  bool enabled = true;

  // The trigger decides which of its conditions count: words, lists of words, or mentions.
  std::vector<std::string> keywords{}, patterns{}, allow_list{};
  std::vector<uint8_t> presets{};  // the service's lists of words
  uint32_t mention_limit = 20;
  bool protects_from_mention_raids = false;

  std::vector<AutoModAction> actions{};
  std::vector<Snowflake> exempt_roles{}, exempt_channels{};

  bool operator==(const AutoModRule&) const = default;
  static const json::Table table;
};

bool read(json::Reader&, AutoModAction&);

}
