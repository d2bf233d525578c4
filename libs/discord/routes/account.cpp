#include "discord/routes/account.h"

#include "base/text/encodings.h"
#include "discord/routes/building.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/settings.h"

namespace discord::routes {
namespace {

using settings_proto::Fields;

// The service compares the version, so a change that another device saves in between isn't lost.
Route<> change_record(std::function<std::string(const Fields& now)> change) {
  const std::string record = settings_record(SettingsRecord::Account).path;
  const auto body_on = [change = std::move(change)](const Value& newest) -> Value {
    if (newest.is_null()) return object({{"settings", change({})}});
    const Value& record = newest["settings"];
    const auto known = settings_proto::decode_user_settings_base64(record.text());
    if (!known || record.kind() != json::Kind::Text) return {};
    return object({{"settings", change(known->fields)}, {"required_data_version", known->data_version}});
  };
  return {Patch, Path{record}, Rebase{record, body_on}};
}

}

Route<json::Value> gateway_address() {
  return {Get, path("/gateway")};
}

Route<json::Value> settings_record(SettingsRecord record) {
  return {Get, path("/users/@me/settings-proto/{}", int(record))};
}

Route<json::Value> change_settings_record(SettingsRecord record, std::string_view base64, uint64_t data_version) {
  return {Patch, path("/users/@me/settings-proto/{}", int(record)),
          given_fields({{"settings", base64}, {"required_data_version", data_version}})};
}

Route<> change_account_record(SettingsChange change) {
  return change_record([change = std::move(change)](const Fields& now) {
    return text::base64(settings_proto::encode_fields(change(now)));
  });
}

Route<> change_status(const StatusChange& change) {
  return change_record([change](const Fields& now) {
    const auto settings = settings_proto::decode_user_settings(settings_proto::encode_fields(now));
    std::string status = settings && !settings->status.empty() ? settings->status : "online";
    std::optional<CustomStatus> custom = settings ? settings->custom_status : std::nullopt;
    uint64_t end = settings_proto::status_end(now);
    if (const auto* chosen = std::get_if<ChosenStatus>(&change)) {
      status = chosen->over(status);
      end = 0;
    } else {
      custom = std::get<std::optional<CustomStatus>>(change);
    }
    auto changed = settings_proto::status_update(now, status, custom, end);
    if (!changed) changed = settings_proto::status_update({}, status, custom);
    return changed.value_or("");
  });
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
