#pragma once

#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> top_emoji(Snowflake guild);
Route<json::Value> sticker(Snowflake sticker);
Route<json::Value> sticker_guild(Snowflake sticker);
Route<json::Value> sticker_packs();
Route<json::Value> gif_categories();
Route<json::Value> trending_gifs();
Route<json::Value> search_gifs(std::string_view query);

}
