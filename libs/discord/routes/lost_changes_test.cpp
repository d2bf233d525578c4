#include <doctest/doctest.h>

#include "discord/routes/building.h"
#include "discord/routes/lost_changes.h"

using namespace discord::routes;

TEST_CASE("a save puts back what it took from others unseen, and nothing that they changed themselves") {
  // A number stands for a role's permissions. The user gives it 1.
  struct Story {
    const char* name;
    int newest;  // -1: the service didn't tell
    std::vector<int> told;
    int now;       // when it is looked at again
    int restored;  // -1: there is nothing to put back
  };
  const Story STORIES[] = {
      {"nobody else", 0, {1}, 1, -1},
      {"the gateway says nothing", 0, {}, 1, -1},
      {"another gave 2", 0, {2, 1}, 1, 3},
      {"another took 4", 4, {0, 5}, 5, 1},
      {"another gave 2, and took it back before", 0, {2, 0, 1}, 1, -1},
      {"another gave 2, and took it back afterwards", 0, {1, 3, 1}, 1, -1},
      {"another gave the same, and 2", 0, {3, 1}, 1, 3},
      {"two gave 2 and 4", 0, {2, 6, 1}, 1, 7},
      {"another gave 4 without knowing of the 2 that was read", 2, {4, 3}, 3, 7},
      {"another gave 2, and a third 8 afterwards", 0, {2, 1, 9}, 9, 11},
      {"another gave 2, and a third took 1 back", 0, {2, 1}, 0, 2},
      {"another gave 2, and again", 0, {2, 1, 3}, 3, 3},
      {"the service tells only afterwards, and another gave 2", -1, {2, 1}, 1, 3},
      {"the service tells nothing but by the gateway, and another gave 2", -1, {2, 1}, -1, 3},
      {"the service tells nothing but by the gateway, and nobody else saves", -1, {1}, -1, -1},
      {"a late gateway tells what was before", 4, {2, 6, 4, 5}, 5, -1},
      {"a late gateway tells it, and another gave 2", 4, {8, 4, 6, 5}, 5, 7},
      {"a late gateway tells of the own save before that", 0, {1, 0, 2, 1}, 1, 3},
  };
  const auto role = [](int bits) {
    return bits < 0 ? Value() : object({{"name", "Cooks"}, {"permissions", std::to_string(bits)}});
  };
  const Route<> save(Patch, path("/guilds/1/roles/2"), changed_fields(role(0), role(1)));
  for (const auto& [name, newest, told, now, restored] : STORIES) {
    INFO(std::string(name));
    LaidOver written{role(newest), save.rebase->body(role(newest)), {}};
    for (const int bits : told) written.told.push_back(role(bits));
    const auto restoring = discord::routes::restoring(*save.rebase, written);
    CHECK(restoring.has_value() == (restored >= 0));
    if (restoring) CHECK(restoring->body(role(now)) == object({{"permissions", std::to_string(restored)}}));
  }
}
