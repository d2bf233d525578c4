#include "discord/model/ban.h"

#include "base/json/record.h"
#include "base/text/search_text.h"

namespace discord::model {
namespace {

constexpr json::Fields ban_fields{json::field<&Ban::user>("user"), json::nullable<&Ban::reason>("reason")};

}

bool ban_matches_search(const text::SearchText& query, const Ban& ban) {
  if (query.empty()) return true;
  if (!ban.user) return false;
  return to_string(ban.user->id) == query.letters() || query.is_in(ban.user->username) ||
         query.is_in(ban.user->global_name);
}

const json::Table Ban::table = json::table<ban_fields>;

}
