#pragma once

#include <optional>
#include <string>

#include "discord/model/account_id.h"

// The last READY of an account, so that its servers and channels show before the service has answered.
namespace account_snapshot {

using discord::model::AccountId;

// Both take some milliseconds.
void save(std::string server, std::string ready);  // JSON
std::optional<std::string> load(const AccountId& account);

// READY's text without secrets, and without what is soon outdated.
std::string trimmed(std::string_view ready);

}
