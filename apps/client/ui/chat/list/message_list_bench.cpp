#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "shellglue/accessible_tree.h"
#include "store/channels.h"
#include "store/messages.h"
#include "testing/client.h"
#include "toolkit/widget_details.h"
#include "ui/chat/list/message_list.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;

constexpr Snowflake CHANNEL{12};

// Processor time of this thread alone, since the machine may be busy with other things.
double processor_ms() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

std::vector<Message> long_channel() {
  constexpr const char* TEXTS[] = {
      "so that is how it works", "**nothing** moved for a while 🎉 but now it does",
      "a longer one, with enough words to take two lines in a window of the usual width, and `some code` at its end",
      "yes"};
  std::vector<Message> messages;
  for (uint64_t i = 1; i <= 5000; ++i)
    messages.push_back({.id = {(i * 600'000) << 22},
                        .channel_id = CHANNEL,
                        .author = {.id = {i % 7 + 1}, .username = "pebble"},
                        .content = TEXTS[i % std::size(TEXTS)],
                        .timestamp = "2026-03-01T12:00:00+00:00"});
  return messages;
}

}

TEST_CASE("bench: message list of 5,000") {
  ::testing::Client client;
  app::open_channel(client.app, CHANNEL);
  store::apply_message_page(client.app.store(), CHANNEL, {}, long_channel());
  std::vector<double> times;
  const auto frames = [&](const char* what, float step, bool heard = false) {
    times.clear();
    set_listener(client.screen.ctx(), heard);
    for (int i = 0; i < 300; ++i) {
      if (step != 0) ui::chat::scroll_list(client.app, step);
      const auto& output = client.screen.frame([&](Context& ctx) {
        CentralPanel{}.show(ctx, [&](Ui& ui) {
          const double start = processor_ms();
          ui::chat::draw_message_list(client.app, ui, *store::channel(client.app.store(), CHANNEL));
          times.push_back(processor_ms() - start);
        });
      });
      const double start = processor_ms();
      if (heard) shellglue::accessible_tree(client.screen.ctx(), output.platform, {});
      times.back() += processor_ms() - start;
    }
    std::ranges::sort(times);
    std::printf("%-36s median %.3f ms, 95%% %.3f ms\n", what, times[times.size() / 2], times[times.size() * 95 / 100]);
  };
  frames("a page at rest", 0);
  frames("scrolled by 100 points a frame", -100);
  frames("by 400 points, through new rows", -400);
  frames("a page at rest, heard", 0, true);
  frames("by 100 points, heard", -100, true);
  frames("by 400 points, heard", -400, true);
}
