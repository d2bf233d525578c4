#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/json/table.h"
#include "base/text/search_text.h"
#include "discord/model/user.h"

namespace discord::model {

// Only the audit log says who has banned them.
struct Ban {
  std::optional<User> user;  // none: it couldn't be read
  std::string reason;
  static const json::Table table;
};

// True: the search is for the user's whole id, or for a part of one of their names.
bool ban_matches_search(const text::SearchText&, const Ban&);

}
