#pragma once

#include <cstdint>
#include <functional>
#include <variant>

#include "discord/model/custom_status.h"
#include "discord/routes/route.h"
#include "discord/settings_proto/user_settings.h"

namespace discord::routes {

Route<json::Value> gateway_address();  // {"url"}, of the service; needs no login

// The account's two protobuf records of settings, by the service's numbers.
enum class SettingsRecord : uint8_t { Account = 1, Frecency = 2 };

Route<json::Value> settings_record(SettingsRecord record);  // {"settings"}: base64

// The service drops the change and answers {"out_of_date": true} if its record is newer than `data_version`.
Route<json::Value> change_settings_record(SettingsRecord record, std::string_view base64, uint64_t data_version);

// Applies a user's change to the account's record as it is when the change is sent. Returns the fields that change:
// each holds many settings and can only be sent whole.
using SettingsChange = std::function<settings_proto::Fields(const settings_proto::Fields& now)>;
Route<> change_account_record(SettingsChange);
struct ChosenStatus {
  std::string name;
  bool may_unhide = false;  // false: a user who has gone invisible on another device stays so
  std::string over(const std::string& now) const { return now == "invisible" && !may_unhide ? now : name; }
};
using StatusChange = std::variant<ChosenStatus, std::optional<CustomStatus>>;
Route<> change_status(const StatusChange&);

Route<json::Value> account_settings();  // the older form of the settings, as JSON
Route<> change_account_setting(std::string_view key, const json::Value& before, const json::Value& after);
Route<json::Value> connections();
Route<> wear_server_tag(std::optional<Snowflake> guild);  // none: no tag

// The answer holds the MFA token that lets one refused request through. `proof` is the code or the password.
Route<json::Value> finish_mfa(std::string_view ticket, std::string_view mfa_type, std::string_view proof);

Route<> log_out();

}
