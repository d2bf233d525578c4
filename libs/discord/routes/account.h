#pragma once

#include <cstdint>

#include "discord/model/custom_status.h"
#include "discord/routes/route.h"

namespace discord::routes {

// The account's two protobuf records of settings, by the service's numbers.
enum class SettingsRecord : uint8_t { Account = 1, Frecency = 2 };

Route<json::Value> settings_record(SettingsRecord record);  // {"settings"}: base64

// With `data_version`, the service drops the change and answers {"out_of_date": true} if its record is a newer one.
Route<json::Value> change_settings_record(SettingsRecord record, std::string_view base64,
                                          std::optional<uint64_t> data_version = {});

// Laid over the record as it is by then.
Route<> change_status(std::string_view status, const std::optional<CustomStatus>&);

Route<json::Value> account_settings();  // the older form of the settings, as JSON
Route<> change_account_setting(std::string_view key, const json::Value& before, const json::Value& after);
Route<json::Value> connections();
Route<> wear_server_tag(std::optional<Snowflake> guild);  // none: no tag

// Answers with the MFA token that lets one refused request through. `proof` is the code or the password.
Route<json::Value> finish_mfa(std::string_view ticket, std::string_view mfa_type, std::string_view proof);

Route<> log_out();

}
