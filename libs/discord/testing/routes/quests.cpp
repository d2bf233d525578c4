#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

Answer no_quests(Call&) {
  return ok(json::object({{"quests", json::list()}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/quests/@me", no_quests},
};
// clang-format on

}

extern const Subject QUESTS{.routes = ROUTES};

}
