/*
 * Measures how long frames take while scrolling through very long lists in the server settings. A
 * `LongList` opens a tab in a test client, `answer` replies to the request which that sent, and
 * `print_frame_times` scrolls and prints the figures. They must be called in that order. No time
 * limit is enforced; the cases fail only if the list isn't painted.
 */
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/wishes/settings.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "testing/client.h"
#include "ui/settings_frame/window.h"

namespace {

using discord::model::Snowflake;
using json::list, json::object, json::Value;
using Steady = std::chrono::steady_clock;

struct LongList {
  explicit LongList(const char* tab) {
    app::wishes::OpenServerSettings{Snowflake{10}, tab}(client.app);
    // Gives the tab frames in which to send the request that `answer` looks for.
    client.screen.frames(5, draw);
  }

  void answer(Value body) {
    client.receive(backend::events::RequestDone{client.sent<backend::commands::HttpRequest>().key, std::move(body)});
    client.screen.frames(2, draw);
  }

  void print_frame_times(const char* what, float height) {
    constexpr int FRAMES = 400;
    std::vector<double> times;
    client.screen.move({640, 400});
    for (int i = 0; i < FRAMES; ++i) {
      // The wheel moves before the clock starts, so only the frame itself is timed. For the audit
      // log, 680,000 over 400 frames makes 1,700 a step.
      client.screen.wheel({0, -height / FRAMES});
      const auto start = Steady::now();
      client.screen.frame(draw);
      times.push_back(std::chrono::duration<double, std::micro>(Steady::now() - start).count());
    }
    // Once sorted, the middle entry is the typical time and the last the slowest.
    std::ranges::sort(times);
    std::printf("%s, frame while scrolling: %.0f us (slowest %.0f)\n", what, times[FRAMES / 2], times.back());
  }

  testing::Client client;
  // Captures `this`, so a copied `LongList` would go on drawing the client of the first.
  std::function<void(toolkit::Context&)> draw = [this](toolkit::Context& ctx) {
    ui::settings_frame::draw(client.app, ctx);
  };
};

Value user(int number) {
  return object({{"id", Snowflake{uint64_t(5000 + number)}}, {"username", fmt::format("person{}", number)}});
}

}

TEST_CASE("bench: the server settings with 10,000 audit entries") {
  constexpr int ENTRIES = 10'000, USERS = 500;
  Value entries = list(), users = list();
  for (int i = 0; i < USERS; ++i) users.push(user(i));
  // The ids fall from one entry to the next, newest first, and the last is still above zero. As 7
  // and 500 share no factor, the targets run through all the users.
  for (int i = 0; i < ENTRIES; ++i)
    entries.push(object({{"id", Snowflake{uint64_t(ENTRIES - i) << 44}},
                         {"action_type", 20 + i % 6},
                         {"user_id", user(i % USERS)["id"]},
                         {"target_id", user(i * 7 % USERS)["id"]},
                         {"reason", "Because"}}));
  LongList log("AUDIT_LOG");
  log.answer(object({{"audit_log_entries", entries}, {"users", users}}));
  // Makes sure that a filled list is timed and not an empty page.
  REQUIRE(log.client.screen.painted("person0 kicked"));
  log.print_frame_times("audit log", ENTRIES * 68);
}

TEST_CASE("bench: the server settings with 1,000 bans") {
  constexpr int BANS = 1000;
  Value bans = list();
  for (int i = 0; i < BANS; ++i) bans.push(object({{"user", user(i)}, {"reason", "Because"}}));
  LongList tab("BANS");
  tab.answer(bans);
  REQUIRE(tab.client.screen.painted("person0"));
  tab.print_frame_times("bans", BANS * 50);
}
