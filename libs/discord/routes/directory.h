#pragma once

#include "discord/model/directory.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<DirectoryCollections> directory_collections();
Route<DirectorySearch> search_directory(std::string_view query, Snowflake guild);
Route<> add_app_to_guild(const DirectoryApp& app, Snowflake guild);

}
