#include "discord/routes/account.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> settings_record(SettingsRecord record) {
  return {Get, path("/users/@me/settings-proto/{}", int(record))};
}

Route<json::Value> change_settings_record(SettingsRecord record, std::string_view base64,
                                          std::optional<uint64_t> data_version) {
  return {Patch, path("/users/@me/settings-proto/{}", int(record)),
          given_fields({{"settings", base64}, {"required_data_version", data_version}})};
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
