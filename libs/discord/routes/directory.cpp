#include "discord/routes/directory.h"

#include "base/text/encodings.h"
#include "discord/routes/building.h"

namespace discord::routes {

Route<DirectoryCollections> directory_collections() {
  return {Get, path("/application-directory-static/collections?surface=1&active_state=1&platform=4&locale=en-GB")};
}

Route<DirectorySearch> search_directory(std::string_view query, Snowflake guild) {
  return {Get, path("/application-directory-static/search?query={}&page=1&page_size=30&locale=en-GB&guild_id={}",
                    Escaped{text::form_encode(query)}, guild)};
}

Route<> add_app_to_guild(const DirectoryApp& app, Snowflake guild) {
  return {
      Post,
      path("/oauth2/authorize?client_id={}&scope={}&integration_type=0", app.info.id,
           Escaped{text::form_encode(app.scopes)}),
      object({{"permissions", app.permissions}, {"authorize", true}, {"guild_id", guild}, {"integration_type", 0}})};
}

}
