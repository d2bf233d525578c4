#include "discord/routes/gone.h"

namespace discord::routes {

std::optional<Snowflake> place_given_up(const Call& call) {
  constexpr std::string_view BY_POST = "/delete";  // older servers know no other way to delete a guild
  std::string_view path = std::string_view(call.path).substr(0, call.path.find('?'));
  if (path.ends_with(BY_POST))
    path.remove_suffix(BY_POST.size());
  else if (call.method != http::Method::Delete)
    return {};
  for (const std::string_view before_id : {"/users/@me/guilds/", "/guilds/", "/channels/"})
    if (path.starts_with(before_id)) return id_from(path.substr(before_id.size()));
  return {};
}

}
