#include "discord/routes/expressions.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> top_emoji(Snowflake guild) {
  return {Get, path("/guilds/{}/top-emojis", guild)};
}

Route<json::Value> sticker(Snowflake sticker) {
  return {Get, path("/stickers/{}", sticker)};
}

Route<json::Value> sticker_guild(Snowflake sticker) {
  return {Get, path("/stickers/{}/guild", sticker)};
}

Route<json::Value> sticker_packs() {
  return {Get, path("/sticker-packs")};
}

Route<json::Value> gif_categories() {
  return {Get, path("/gifs/trending?provider=tenor&locale=en-US&media_format=mp4")};
}

Route<std::vector<Gif>> trending_gifs() {
  return {Get, path("/gifs/trending-gifs?media_format=mp4&provider=tenor&locale=en-US")};
}

Route<std::vector<Gif>> search_gifs(std::string_view query) {
  return {Get, path("/gifs/search?q={}&media_format=mp4&provider=tenor&locale=en-US", query)};
}

}
