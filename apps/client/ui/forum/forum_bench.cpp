#include <algorithm>
#include <cstdio>
#include <ctime>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/navigation.h"
#include "discord/testing/posts.h"
#include "testing/signed_in.h"
#include "ui/forum/forum_view.h"
#include "ui/widgets/names.h"

using namespace ui;
using discord::testing::QUESTIONS;

TEST_CASE("bench: forum of 2,000 posts") {
  ::testing::Server server;
  for (int i = 0; i < 2000; ++i)
    add_post(server.world, server.channel(QUESTIONS), server.person("dan"),
             json::object({{"name", fmt::format("Question {} about the oven", i)}}),
             json::object({{"content", fmt::format("It has been {} minutes, and nothing has happened yet", i)}}));
  ::testing::SignedIn ben{server, "ben"};
  app::open_channel(ben.app, QUESTIONS);
  server.settle();
  ben.screen.move({700, 500});

  for (const float step : {0.f, 100.f, 400.f}) {
    std::vector<double> times;
    for (int i = 0; i < 300; ++i) {
      if (step != 0) ben.screen.wheel({0, -step});
      ben.screen.frame([&](Context& ctx) {
        const std::clock_t start = std::clock();
        CentralPanel{}.show(ctx, [&](Ui& ui) { forum::draw_forum_channel(ben.app, ui); });
        times.push_back(double(std::clock() - start) * 1e3 / CLOCKS_PER_SEC);
      });
    }
    std::ranges::sort(times);
    std::printf("scrolled by %3.0f points a frame: median %.3f ms, 95%% %.3f ms\n", double(step),
                times[times.size() / 2], times[times.size() * 95 / 100]);
  }
  CHECK(std::ranges::any_of(ben.screen.texts(),
                            [](const auto& painted) { return painted.text.starts_with("Question 7"); }));
}
