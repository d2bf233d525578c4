#pragma once

#include <vector>

#include "discord/model/gif.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> top_emoji(Snowflake guild);
Route<json::Value> sticker(Snowflake sticker);
Route<json::Value> sticker_guild(Snowflake sticker);
Route<json::Value> sticker_packs();
Route<json::Value> gif_categories();
Route<std::vector<Gif>> trending_gifs();
Route<std::vector<Gif>> search_gifs(std::string_view query);

}
