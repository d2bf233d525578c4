#pragma once

#include <functional>
#include <string>
#include <vector>

#include <fmt/format.h>

#include "app/navigation.h"
#include "discord/testing/edits.h"
#include "store/messages.h"
#include "testing/convergence/lost_line.h"

namespace testing {

// "line 0" to "line 1200" in #general, all by Ben.
struct LongTalk : LostLine {
  static constexpr int LAST = 1200;

  LongTalk() {
    lose_session([&] {
      for (int i = 0; i <= LAST; ++i) said.push_back(say(fmt::format("line {}.", i)));
    });
  }

  void lose_session(const std::function<void()>& meanwhile) {
    server.gateway.forget();
    be_cut_off(1);
    meanwhile();
    pass(std::chrono::seconds(30));
  }

  discord::model::Snowflake say(const std::string& text) {
    using namespace discord::testing;
    return id_of(post_message(server.world, server.channel(GENERAL), server.person("ben"),
                              json::object({{"content", text}}))["id"]);
  }

  void jump_to(int line) {
    const auto id = said[size_t(line)];
    ana.app.later([=](app::App& app) { app::jump_to_message(app, discord::testing::GENERAL, id); });
    ana.settle();
  }

  // The mark on the message fades, and the user touches something.
  void look_around() {
    ana.screen.advance(3);
    ana.screen.move({700, 400});
    pass(std::chrono::seconds(5));
  }

  const store::HistoryState& list() { return *store::history(ana.app.store(), discord::testing::GENERAL); }

  // Takes the list's scroll bar so far down; 1: to the end.
  void drag_scroll_bar(float share) {
    const float top = 80, end = ana.screen.ctx().screen_rect().max.y - 75;
    ana.screen.move({1008, top + share * (end - top)});
    ana.frame();
    ana.screen.press();
    ana.frame();
    ana.screen.release();
    ana.settle();
  }

  // Scrolls until the line shows, slowly enough to read all lines in between.
  bool reads_on_to(int line, float by) {
    for (int i = 0; i < 200 && !ana.shows(fmt::format("line {}.", line)); ++i) {
      ana.screen.move({700, 400});
      ana.screen.wheel({0, by});
      pass(std::chrono::seconds(2));
    }
    return ana.shows(fmt::format("line {}.", line));
  }

  std::vector<discord::model::Snowflake> said;
};

}
