#include <string>

#include <doctest/doctest.h>

#include "discord/settings_proto/folder_moves.h"

namespace {

using namespace discord::settings_proto;

// "1 2 F7(3 4) 5"
std::vector<GuildFolder> folders() {
  return {{.guild_ids = {{1}}},
          {.guild_ids = {{2}}},
          {.id = 7, .guild_ids = {{3}, {4}}, .name = "Games"},
          {.guild_ids = {{5}}}};
}

std::string text(const std::vector<GuildFolder>& folders) {
  std::string all;
  for (const GuildFolder& folder : folders) {
    std::string guilds;
    for (const Snowflake guild : folder.guild_ids) guilds += (guilds.empty() ? "" : " ") + std::to_string(guild.value);
    if (folder.id) guilds = "F" + std::to_string(*folder.id) + "(" + guilds + ")";
    all += (all.empty() ? "" : " ") + guilds;
  }
  return all;
}

}

TEST_CASE("a server goes where it was dropped, alone or into a folder") {
  struct {
    uint64_t guild;
    Placement placement;
    uint64_t target;
    const char* after;  // null: nothing changes
  } cases[]{
      {5, Placement::Top, 0, "5 1 2 F7(3 4)"},          {1, Placement::End, 0, "2 F7(3 4) 5 1"},
      {1, Placement::IntoFolder, 7, "2 F7(3 4 1) 5"},   {3, Placement::BeforeFolder, 7, "1 2 3 F7(4) 5"},
      {5, Placement::AfterGuild, 3, "1 2 F7(3 5 4)"},   {4, Placement::BeforeGuild, 2, "1 4 2 F7(3) 5"},
      {9, Placement::AfterGuild, 5, "1 2 F7(3 4) 5 9"},  // joined since, not in the saved order yet
      {1, Placement::BeforeGuild, 1, nullptr},          {1, Placement::BeforeGuild, 2, nullptr},
      {1, Placement::IntoFolder, 8, nullptr},           {1, Placement::AfterGuild, 99, nullptr},
  };
  for (const auto& c : cases) {
    auto moved = folders();
    CHECK(place_guild(moved, {c.guild}, c.placement, c.target) == (c.after != nullptr));
    CHECK(text(moved) == (c.after ? c.after : "1 2 F7(3 4) 5"));
  }
}

TEST_CASE("a folder that loses its last server goes, a moved one keeps its name") {
  auto moved = folders();
  place_guild(moved, {3}, Placement::Top);
  place_guild(moved, {4}, Placement::Top);
  CHECK(text(moved) == "4 3 1 2 5");

  moved = folders();
  REQUIRE(place_folder(moved, 7, Placement::BeforeGuild, 1));
  CHECK(text(moved) == "F7(3 4) 1 2 5");
  CHECK(moved[0].name == "Games");
  CHECK_FALSE(place_folder(moved, 7, Placement::IntoFolder, 7));
  CHECK_FALSE(place_folder(moved, 7, Placement::AfterGuild, 3));  // a server of its own
  CHECK_FALSE(place_folder(moved, 7, Placement::Top));
}
