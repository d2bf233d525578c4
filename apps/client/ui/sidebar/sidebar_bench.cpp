#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/navigation.h"
#include "backend/events/session.h"
#include "backend/read_account.h"
#include "testing/client.h"
#include "toolkit/containers.h"
#include "ui/sidebar/channel_sidebar.h"
#include "ui/sidebar/server_rail.h"

namespace {

using namespace toolkit;
using discord::model::Snowflake;
using Steady = std::chrono::steady_clock;

constexpr int GUILDS = 200, CHANNELS = 10'000;

std::string guild_text(int guild, int channels) {
  std::string list;
  for (int i = 0; i < channels; ++i)
    list += fmt::format(R"({}{{"id":"{}","type":{},"name":"channel-{}","position":{},"last_message_id":"{}"}})",
                        i ? "," : "", 1'000'000 + guild * 100'000 + i, i % 20 == 0 ? 4 : 0, i, i, i % 7 ? 1 : 99);
  return fmt::format(
      R"({{"id":"{0}","name":"Server {0}","owner_id":"1","roles":[{{"id":"{0}","permissions":"1024"}}],"channels":[{1}]}})",
      100 + guild, list);
}

std::string ready_text() {
  std::string guilds;
  for (int i = 0; i < GUILDS; ++i) guilds += (i ? "," : "") + guild_text(i, i ? 50 : CHANNELS);
  return fmt::format(R"({{"user":{{"id":"1","username":"me"}},"session_id":"x","guilds":[{}]}})", guilds);
}

}

TEST_CASE("bench: the sidebar with 200 servers and 10,000 channels") {
  ::testing::Client client;
  client.receive(backend::read_ready(ready_text()));
  app::open_guild(client.app, Snowflake{100});
  const auto draw = [&](Context& ctx) {
    Panel{.id = Id::of("rail"), .size = 72}.show(ctx, [&](Ui& ui) { ui::sidebar::draw_rail(client.app, ui); });
    Panel{.id = Id::of("list"), .size = 300}.show(ctx,
                                                  [&](Ui& ui) { ui::sidebar::draw_channel_sidebar(client.app, ui); });
  };
  client.screen.frames(5, draw);

  std::vector<double> times;
  for (int i = 0; i < 200; ++i) {
    client.screen.move({200, 100 + float(i)});
    client.screen.wheel({0, -300});
    const auto start = Steady::now();
    client.screen.frame(draw);
    times.push_back(std::chrono::duration<double, std::micro>(Steady::now() - start).count());
  }
  std::ranges::sort(times);
  std::printf("frame while scrolling: %.0f us (slowest %.0f)\n", times[100], times.back());
}
