#include "discord/routes/account.h"

#include "discord/routes/building.h"
#include "discord/settings_proto/settings.h"

namespace discord::routes {

Route<json::Value> settings_record(SettingsRecord record) {
  return {Get, path("/users/@me/settings-proto/{}", int(record))};
}

Route<json::Value> change_settings_record(SettingsRecord record, std::string_view base64,
                                          std::optional<uint64_t> data_version) {
  return {Patch, path("/users/@me/settings-proto/{}", int(record)),
          given_fields({{"settings", base64}, {"required_data_version", data_version}})};
}

Route<> change_status(std::string_view status, const std::optional<CustomStatus>& custom) {
  const std::string record = settings_record(SettingsRecord::Account).path;
  const auto body_on = [status = std::string(status), custom](const Value& newest) {
    const auto known = settings_proto::decode_user_settings_base64(newest["settings"].text());
    auto changed = settings_proto::status_update(known ? known->fields : settings_proto::Fields(), status, custom);
    if (!changed) changed = settings_proto::status_update({}, status, custom);
    const auto version = newest.has("settings") && known ? std::optional(known->data_version) : std::nullopt;
    return given_fields({{"settings", changed.value_or("")}, {"required_data_version", version}}).fields();
  };
  return {Patch, Path{record}, Rebase{record, no_part, body_on}};  // the service compares the version
}

Route<json::Value> account_settings() {
  return {Get, path("/users/@me/settings")};
}

Route<> change_account_setting(std::string_view key, const Value& before, const Value& after) {
  return {Patch, path("/users/@me/settings"), changed_fields(object({{key, before}}), object({{key, after}}))};
}

Route<json::Value> connections() {
  return {Get, path("/users/@me/connections")};
}

Route<> wear_server_tag(std::optional<Snowflake> guild) {
  return {Put, path("/users/@me/clan"),
          object({{"identity_guild_id", guild}, {"identity_enabled", guild.has_value()}})};
}

Route<json::Value> finish_mfa(std::string_view ticket, std::string_view mfa_type, std::string_view proof) {
  return {Post, path("/mfa/finish"), object({{"ticket", ticket}, {"mfa_type", mfa_type}, {"data", proof}})};
}

Route<> log_out() {
  return {Post, path("/auth/logout"), object({})};
}

}
