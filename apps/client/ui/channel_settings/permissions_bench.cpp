/*
 * Measures how long a frame takes while the long lists of the settings are scrolled. fill gives a
 * test server many roles, channels, members and overwrites; the test case then opens one page
 * after another and has measure scroll it. No time is asserted: the results are printed for
 * someone to compare.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>

#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "discord/testing/edits.h"
#include "testing/signed_in.h"

namespace {

using namespace discord::testing;
using json::object;
using Steady = std::chrono::steady_clock;

void fill(World& world) {
  Guild& kitchen = world.guilds.at(KITCHEN);
  json::Value overwrites = json::list();
  // Each new role also gets an overwrite in the one channel, so the same 250 serve the server's
  // role list and the channel's permissions page.
  for (int i = 0; i < 250; ++i) {
    const Snowflake role =
        add_role(world, kitchen, object({{"name", "Role " + std::to_string(i)}, {"position", i + 4}}));
    overwrites.push(object({{"id", role}, {"allow", "1024"}}));
  }
  change_channel(world, world.channels.at(RECIPES), object({{"permission_overwrites", overwrites}}));
  for (int i = 0; i < 500; ++i) add_channel(world, kitchen, object({{"name", "channel-" + std::to_string(i)}}));
  for (int i = 0; i < 250; ++i)
    add_member(world, kitchen, world.add_person("guest" + std::to_string(i), "").id, {GUESTS});
}

void measure(testing::SignedIn& client, const char* what) {
  // Ensures that the settings are open, so that no other screen is timed.
  REQUIRE(client.shows("ESC"));
  std::vector<double> times;
  for (int i = 0; i < 200; ++i) {
    // The pointer moves on by one each frame, so hovering changes too. The wheel goes down for 100
    // frames and back up for 100. Input is set before the clock starts, so only the frame itself
    // is timed.
    client.screen.move({800, 300 + float(i)});
    client.screen.wheel({0, i < 100 ? -40.f : 40.f});
    const auto start = Steady::now();
    client.frame();
    times.push_back(std::chrono::duration<double, std::micro>(Steady::now() - start).count());
  }
  std::ranges::sort(times);
  // After sorting, index 100 of the 200 times is the median. It has to follow if the number of
  // frames changes.
  std::printf("%s, frame while scrolling: %.0f us (slowest %.0f)\n", what, times[100], times.back());
}

}

TEST_CASE("bench: the settings of a server with 250 roles and 500 channels") {
  testing::Server server;
  fill(server.world);
  testing::SignedIn ana{server, "ana"};
  ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "ROLES"});
  measure(ana, "list of roles");
  ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "ROLES"});
  ana.click("Default Permissions");
  measure(ana, "a role's permissions");
  ana.app.later(app::wishes::OpenServerSettings{KITCHEN, "MEMBERS"});
  measure(ana, "members");
  ana.app.later(app::wishes::OpenChannelSettings{RECIPES, "PERMISSIONS"});
  measure(ana, "a channel's 250 overwrites");
  ana.app.later(app::wishes::OpenChannelSettings{LOUNGE});
  measure(ana, "a voice channel");
}
