#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "discord/model/user.h"

namespace discord::model {

struct Ban {
  std::optional<User> user;  // none: it couldn't be read
  std::string reason;
};

// The whole id of the user, or a part of one of their names. `query` is trimmed and in lower case.
bool ban_matches_search(std::string_view query, const Ban&);

bool read(json::Reader&, Ban&);

}
