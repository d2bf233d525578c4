#pragma once

#include <vector>

#include "discord/routes/route.h"

// Linking accounts of other platforms; their list is connections() in account.h. `type` names the platform.
namespace discord::routes {

Route<> change_connection(std::string_view type, std::string_view id, std::string_view key, const json::Value& value);
Route<> remove_connection(std::string_view type, std::string_view id);
Route<> refresh_connection(std::string_view type, std::string_view id);
Route<json::Value> renew_access_token(std::string_view type, std::string_view id);  // {"access_token"}

Route<json::Value> authorise_connection(std::string_view type, std::optional<std::string> handle);  // {"url"}
Route<> finish_connection(const json::Value& callback);  // `callback`: the data of USER_CONNECTIONS_CALLBACK

Route<> verify_domain(std::string_view domain);  // a refusal has the proof to publish: use app::request_raw

}
