#include "discord/model/application.h"

#include <fmt/format.h>

#include "base/json/record.h"
#include "discord/addresses.h"

namespace discord::model {

constexpr json::Fields app_info_fields{
    json::field<&AppInfo::id>("id"),
    json::field<&AppInfo::name>("name"),
    json::nullable<&AppInfo::icon>("icon"),
    json::nullable<&AppInfo::cover_image>("cover_image"),
    json::nullable<&AppInfo::game_cover>("game_cover"),
};

std::string application_icon_url(const AppInfo& app) {
  if (app.icon.empty()) return {};
  return fmt::format("{}/app-icons/{}/{}.png?size=64", addresses::MEDIA, app.id.value, app.icon);
}

bool read_game_entry(json::Reader& reader, AppInfo& app) {
  const json::Value game = reader.value();
  const auto id = id_from(game["id"]);
  if (!id) return false;
  app = {.id = *id};
  const json::Value& media = game["media"];
  app.game_cover = media["cover_url"].text();
  if (app.game_cover.empty() && media["cover"]["type"].text() == "url") app.game_cover = media["cover"]["value"].text();
  return true;
}

const json::Table AppInfo::table = json::table<app_info_fields>;

}
