#include "discord/model/ban.h"

#include "base/text/characters.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

constexpr json::Fields ban_fields{json::field<&Ban::user>("user"), json::nullable<&Ban::reason>("reason")};

}

bool ban_matches_search(std::string_view query, const Ban& ban) {
  if (query.empty()) return true;
  if (!ban.user) return false;
  return to_string(ban.user->id) == query || text::lower(ban.user->username).contains(query) ||
         text::lower(ban.user->global_name).contains(query);
}

bool read(json::Reader& reader, Ban& ban) {
  take_fields(ban_fields, reader, ban);
  return !reader.failed();
}

}
