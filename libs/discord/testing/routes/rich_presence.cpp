// What a client asks about the game that a program on its machine names. Only the application 42 is known.
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

void require_known(const Call& call) {
  if (call.parts[0] != "42") refuse(404, "Unknown Application", 10002);
}

Answer application(Call& call) {
  require_known(call);
  return ok(object({{"id", "42"}, {"name", "Soup Simulator"}, {"icon", nullptr}, {"description", ""}}));
}

Answer assets(Call& call) {
  require_known(call);
  return ok(json::list({object({{"id", "4201"}, {"name", "ladle"}, {"type", 1}})}));
}

Answer external_assets(Call& call) {
  require_known(call);
  Value answer = json::list();
  for (const Value& link : call.body["urls"].items()) {
    std::string path(link.text());
    if (const size_t scheme = path.find("://"); scheme != path.npos) path.erase(scheme, 2);
    answer.push(object({{"url", link}, {"external_asset_path", "external/signed/" + path}}));
  }
  return ok(answer);
}

constexpr Route ROUTES[] = {
    {"GET", "/oauth2/applications/:/rpc", application},
    {"GET", "/oauth2/applications/:/assets", assets},
    {"POST", "/applications/:/external-assets", external_assets},
};

}

extern const Subject RICH_PRESENCE{.routes = ROUTES};

}
