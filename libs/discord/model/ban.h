#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json/table.h"
#include "base/text/sought.h"
#include "discord/model/user.h"

namespace discord::model {

// Who has banned them only the audit log tells.
struct Ban {
  std::optional<User> user;  // none: it couldn't be read
  std::string reason;
  static const json::Table table;
};

// The whole id of the user, or a part of one of their names.
bool ban_matches_search(const text::Sought&, const Ban&);

}
