#include "discord/testing/collection.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

constexpr Collection INTEGRATION_LIST{
    .name = "integrations",
    .path = "/guilds/:/integrations",
    .record_path = "/guilds/:/integrations/:",
    .needs = model::MANAGE_GUILD,
    .dispatch = {.removed = "INTEGRATION_DELETE"},
    .audit = {.removed = 82},
    .unknown = "Unknown Integration",
    .unknown_code = 10005,
};

void furnish_app(World& world) {
  constexpr const char* NAME = "Sous Chef";
  const Snowflake id = new_id();
  const Value bot =
      object({{"id", id}, {"username", NAME}, {"discriminator", "0"}, {"avatar", nullptr}, {"bot", true}});
  const Value application = object({{"id", id}, {"name", NAME}, {"icon", nullptr}, {"description", ""}, {"bot", bot}});
  world.guilds.at(KITCHEN).collections[INTEGRATION_LIST.name].push_back(
      object({{"id", new_id()},
              {"type", "discord"},
              {"name", NAME},
              {"enabled", true},
              {"account", object({{"id", id}, {"name", NAME}})},
              {"application", application},
              {"scopes", json::list({"bot"})},
              {"user", user_record(*world.person_by_name("ana"))}}));
}

}

extern const Subject INTEGRATIONS{.collections = {&INTEGRATION_LIST}, .furnish = furnish_app};

}
