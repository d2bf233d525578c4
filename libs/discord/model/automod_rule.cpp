#include "discord/model/automod_rule.h"

#include "discord/model/lenient.h"

namespace discord::model {
namespace {

using json::field;

constexpr json::Fields trigger_fields{
    field<&AutoModRule::keywords>("keyword_filter"),
    field<&AutoModRule::patterns>("regex_patterns"),
    field<&AutoModRule::allow_list>("allow_list"),
    field<&AutoModRule::presets>("presets"),
    field<&AutoModRule::mention_limit>("mention_total_limit"),
    field<&AutoModRule::protects_from_mention_raids>("mention_raid_protection_enabled"),
};

bool read_trigger(json::Reader& reader, AutoModRule& rule) {
  return trigger_fields.read(reader, rule, "AutoModTrigger");
}

constexpr json::Fields rule_fields{
    field<&AutoModRule::id>("id"),
    field<&AutoModRule::name>("name"),
    field<&AutoModRule::trigger>("trigger_type"),
    field<&AutoModRule::enabled>("enabled"),
    json::Field<AutoModRule>{"trigger_metadata", read_trigger},
    field<&AutoModRule::actions>("actions"),
    field<&AutoModRule::exempt_roles>("exempt_roles"),
    field<&AutoModRule::exempt_channels>("exempt_channels"),
};

}

bool read(json::Reader& reader, AutoModAction& action) {
  json::Value record;
  if (!read(reader, record)) return false;
  const auto type = taken<uint8_t>(record["type"]);
  if (!type) return reader.fail("an AutoMod action without a type");
  const json::Value& metadata = record["metadata"];
  action = {.type = *type,
            .custom_message = std::string(metadata["custom_message"].text()),
            .alert_channel = id_from(metadata["channel_id"]),
            .timeout_seconds = taken<uint32_t>(metadata["duration_seconds"]).value_or(action.timeout_seconds),
            .other_metadata = metadata};
  return true;
}

const json::Table AutoModRule::table = json::table<rule_fields>;

}
