#pragma once

#include <optional>
#include <string>

#include "base/result.h"
#include "discord/model/automod_rule.h"
#include "ui/widgets/names.h"

namespace ui::server_settings {

// A rule while it is edited: its lists as texts, its actions as switches.
struct AutoModRuleForm {
  AutoModRule rule;  // edited in place, except for what the members below hold
  std::string keywords{}, patterns{}, allow_list{}, mention_limit{};
  bool blocks_message = false, sends_alert = false, times_out = false;
  std::string custom_message{};
  std::optional<Snowflake> alert_channel{};
  uint32_t timeout_seconds = AutoModAction().timeout_seconds;

  bool operator==(const AutoModRuleForm&) const = default;
};

AutoModRuleForm rule_form(const AutoModRule&);
AutoModRuleForm new_rule_form(std::string name, uint8_t trigger);

bool can_time_out(const AutoModRule&);

Result<AutoModRule, Caption> checked_rule(const AutoModRuleForm&);  // the error says what is still missing

}
