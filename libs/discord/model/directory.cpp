#include "discord/model/directory.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/text/encodings.h"
#include "discord/addresses.h"
#include "discord/model/lenient.h"

namespace discord::model {
namespace {

const json::Value& install_params(const json::Value& app) {
  const json::Value& for_guilds = app["integration_types_config"]["0"]["oauth2_install_params"];
  return for_guilds.kind() == json::Kind::Object ? for_guilds : app["install_params"];
}

std::string scopes_in(const json::Value& params) {
  std::string scopes;
  for (const json::Value& scope : params["scopes"].items())
    if (!scope.text().empty()) scopes += (scopes.empty() ? "" : " ") + std::string(scope.text());
  return scopes.empty() ? "bot applications.commands" : scopes;
}

void add_app(std::vector<DirectoryApp>& apps, const json::Value& app) {
  const auto id = id_from(app["id"]);
  if (!id) return;
  const auto text = [&](std::string_view key) { return std::string(app[key].text()); };
  const json::Value& params = install_params(app);
  const std::string_view permissions = params["permissions"].text();
  apps.push_back({.info = {.id = *id, .name = text("name"), .icon = text("icon")},
                  .description = text("description"),
                  .is_verified = app["is_verified"].boolean(),
                  .terms_of_service_url = text("terms_of_service_url"),
                  .privacy_policy_url = text("privacy_policy_url"),
                  .custom_install_url = text("custom_install_url"),
                  .scopes = scopes_in(params),
                  .permissions = std::string(permissions.empty() ? "0" : permissions)});
}

}

std::string web_authorize_url(const DirectoryApp& app, Snowflake guild) {
  return fmt::format("{}/oauth2/authorize?client_id={}&scope={}&permissions={}&guild_id={}", addresses::WEB,
                     app.info.id.value, text::form_encode(app.scopes), text::form_encode(app.permissions), guild.value);
}

bool read(json::Reader& reader, DirectoryCollections& collections) {
  const json::Value answer = reader.value();
  std::vector<const json::Value*> entries;
  for (const json::Value& entry : answer.items()) entries.push_back(&entry);
  std::ranges::stable_sort(entries, {},
                           [](const json::Value* entry) { return taken<double>((*entry)["position"]).value_or(0); });
  for (const json::Value* entry : entries) {
    DirectoryCollection collection{.title = std::string((*entry)["title"].text())};
    for (const json::Value& item : (*entry)["application_directory_collection_items"].items())
      add_app(collection.apps, item["application"]);
    if (!collection.apps.empty()) collections.list.push_back(std::move(collection));
  }
  return !reader.failed();
}

bool read(json::Reader& reader, DirectorySearch& search) {
  constexpr uint64_t APPLICATION = 1;
  const json::Value answer = reader.value();
  for (const json::Value& result : answer["results"].items())
    if (taken<uint64_t>(result["type"]) == APPLICATION) add_app(search.apps, result["data"]);
  return !reader.failed();
}

}
