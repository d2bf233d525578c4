// Random walks through a long channel: a user jumps, scrolls, writes, leaves and comes back, while others write and
// pages get lost. Afterwards, the user must see what the server has, and stay where they read. More walks:
//   TALVERNO_WALKS="FIRST_SEED WALKS" build/tests/client_tests -tc='*random walks*'
#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/settings/preferences.h"
#include "discord/testing/records.h"
#include "local/prefs/chat.h"
#include "testing/convergence/long_talk.h"
#include "testing/convergence/stage.h"

namespace testing::convergence {
namespace {

using namespace std::chrono_literals;
using discord::testing::Fate, discord::testing::GENERAL, discord::testing::id_of, discord::testing::RECIPES;
using json::Value;

constexpr float CHAT_TOP = 100;

struct Line {
  std::string text;  // "line 300"
  float y = 0;
  bool operator==(const Line&) const = default;
};

struct Walk : LongTalk {
  const std::vector<Value>& messages() { return server.channel(GENERAL).messages; }
  bool is_here() { return app::place(ana.app).channel == GENERAL; }
  std::string new_line() { return fmt::format("line {}.", LAST + ++news); }
  float chat_bottom() { return ana.screen.ctx().screen_rect().max.y - 65; }

  // Shows more lines at once than a page has.
  void make_window_high() {
    ana.screen.resize({1280, 1900});
    ana.app.state<prefs::Chat>() = {.chat_font_size = 12, .group_spacing = 0, .compact = true};
    prefs::apply(ana.app);
  }

  void open(Snowflake channel) {
    if (app::place(ana.app).channel != channel) ana.app.later([=](app::App& app) { app::open_channel(app, channel); });
  }

  // Returns a tenth of a second later, before any page can arrive.
  size_t begin_jump(Dice& dice) {
    const size_t line = dice.below(said.size());
    ana.app.later([id = said[line]](app::App& app) { app::jump_to_message(app, GENERAL, id); });
    for (int i = 0; i < 6; ++i) ana.frame();
    return line;
  }

  // The lines in sight, from the top.
  std::vector<Line> view() {
    const toolkit::Rect chat{{380, CHAT_TOP}, {900, chat_bottom()}};
    std::vector<Line> lines;
    for (const auto& text : ana.screen.texts())
      if (text.text.starts_with("line ") && chat.contains(text.rect.min) && chat.contains(text.rect.max))
        lines.push_back({text.text.substr(0, text.text.find('.')), text.rect.min.y});
    std::ranges::sort(lines, {}, &Line::y);
    return lines;
  }

  int news = 0;
  std::string wanted;  // must show after this step
};

// Each step returns a sentence that describes it. Empty: it wasn't possible.

std::string jumps(Walk& walk, Dice& dice) {
  walk.open(GENERAL);
  if (dice.once_in(4)) walk.begin_jump(dice);  // and changes their mind at once
  const size_t line = walk.begin_jump(dice);
  walk.ana.settle();
  if (dice.once_in(2)) walk.look_around();
  const auto is_there = [&](const Value& message) { return id_of(message["id"]) == walk.said[line]; };
  if (std::ranges::any_of(walk.messages(), is_there)) walk.wanted = fmt::format("line {}.", line);
  return fmt::format("jumps to line {}", line);
}

std::string scrolls(Walk& walk, Dice& dice) {
  const bool is_far = dice.once_in(4);
  const size_t times = is_far ? 1 : 1 + dice.below(15);
  const float by = (is_far ? 5000.f : 100.f * float(1 + dice.below(9))) * (dice.once_in(2) ? 1.f : -1.f);
  if (is_far && by < 0 && walk.is_here()) {
    walk.drag_scroll_bar(0.8f);  // the wheel stops at a gap
    return "drags the scroll bar far down";
  }
  for (size_t i = 0; i < times; ++i) {
    walk.ana.screen.move({500, 300});
    walk.ana.screen.wheel({0, by});
    walk.pass(300ms, 150ms);
  }
  return fmt::format("scrolls {} times by {}", times, by);
}

std::string leaves(Walk& walk, Dice& dice) {
  if (!walk.is_here()) return "";
  const bool is_jumping = dice.once_in(3);
  if (is_jumping) walk.begin_jump(dice);
  walk.open(RECIPES);
  walk.pass(dice.once_in(2) ? 3s : 100s, 3s);
  return is_jumping ? "leaves while jumping" : "leaves";
}

std::string comes_back(Walk& walk, Dice&) {
  if (walk.is_here()) return "";
  walk.open(GENERAL);
  return "comes back";
}

std::string writes(Walk& walk, Dice&) {
  if (!walk.is_here()) return "";
  walk.wanted = walk.new_line();
  walk.ana.type(walk.wanted);
  walk.ana.key(toolkit::Key::Enter);
  return "writes " + walk.wanted;
}

std::string hears_news(Walk& walk, Dice& dice) {
  const size_t count = 1 + dice.below(5);
  for (size_t i = 0; i < count; ++i) walk.say(walk.new_line());
  return fmt::format("hears {} new lines", count);
}

std::string loses_the_session(Walk& walk, Dice& dice) {
  const size_t count = dice.once_in(2) ? 1 + dice.below(5) : 60 + dice.below(140);
  walk.lose_session([&] {
    for (size_t i = 0; i < count; ++i) walk.say(walk.new_line());
  });
  return fmt::format("loses the session, and misses {} new lines", count);
}

std::string sees_a_message_change(Walk& walk, Dice& dice) {
  const Value message = dice.one_of(walk.messages());
  const std::string path = "/channels/111/messages/" + std::string(message["id"].text());
  const bool goes = dice.once_in(2);
  if (goes)
    walk.server.ask("ana", "DELETE", path);
  else
    walk.server.ask("ben", "PUT", path + "/reactions/%F0%9F%91%8D/@me");
  return fmt::format("sees \"{}\" {}", message["content"].text(), goes ? "deleted" : "get a reaction");
}

// A moderator deletes up to a hundred messages at once, the newest or older ones.
std::string sees_a_purge(Walk& walk, Dice& dice) {
  discord::testing::Channel& channel = walk.server.channel(GENERAL);
  const size_t count = 1 + dice.below(100), most = channel.messages.size() - count;
  const size_t first = dice.once_in(2) ? most : dice.below(most);
  const Snowflake from = id_of(channel.messages[first]["id"]), to = id_of(channel.messages[first + count - 1]["id"]);
  const auto goes = [=](const Value& message) { return from <= id_of(message["id"]) && id_of(message["id"]) <= to; };
  const Value gone = json::object({{"ids", remove_messages(walk.server.world, channel, goes)},
                                   {"channel_id", to_string(GENERAL)},
                                   {"guild_id", to_string(discord::testing::KITCHEN)}});
  walk.server.world.tell_channel(channel, "MESSAGE_DELETE_BULK", gone);
  return fmt::format("sees {} messages deleted from {} on", count, first);
}

std::string scrolls_quickly(Walk& walk, Dice& dice) {
  if (!walk.is_here()) return "";
  const size_t times = 20 + dice.below(80);
  const float by = 100.f * (dice.once_in(2) ? 1.f : -1.f);
  const toolkit::Key key = by > 0 ? toolkit::Key::PageUp : toolkit::Key::PageDown;
  const bool uses_wheel = dice.once_in(2);
  walk.ana.screen.move({500, 300});
  for (size_t i = 0; i < times; ++i) {
    if (uses_wheel)
      walk.ana.screen.wheel({0, by});
    else
      walk.ana.key(key);
    walk.pass(16ms, 16ms);
  }
  return fmt::format("scrolls quickly {} times by {}, {}", times, by, uses_wheel ? "wheel" : "keys");
}

std::string gets_a_bad_network(Walk& walk, Dice& dice) {
  walk.server.weather = [dice](const discord::testing::Seen& seen) mutable {
    constexpr std::array FATES{Fate::Fine,       Fate::LateAnswer,  Fate::LateRequest,
                               Fate::LostAnswer, Fate::LostRequest, Fate::RateLimited};
    return seen.method == "GET" && seen.path.contains("/messages") ? dice.one_of(FATES) : Fate::Fine;
  };
  return "gets a bad network";
}

std::string gets_a_good_network(Walk& walk, Dice&) {
  if (!walk.server.weather) return "";
  walk.server.weather = {};
  walk.server.release();
  walk.pass(90s, 3s);
  return "gets a good network";
}

std::string is_away_for_half_a_day(Walk& walk, Dice&) {
  walk.clock.pass(13h);
  walk.pass(30s);
  return "is away for half a day";
}

using Step = std::string (*)(Walk&, Dice&);
constexpr Step STEPS[] = {
    jumps,
    jumps,
    jumps,
    scrolls,
    scrolls,
    scrolls,
    leaves,
    comes_back,
    writes,
    hears_news,
    loses_the_session,
    sees_a_message_change,
    sees_a_purge,
    sees_a_purge,
    scrolls_quickly,
    scrolls_quickly,
    gets_a_bad_network,
    gets_a_good_network,
    gets_a_good_network,
    is_away_for_half_a_day,
};

// Each rule returns what is wrong. Empty: nothing.

std::string list_holds_what_the_server_has(Walk& walk) {
  const store::HistoryState& list = walk.list();
  std::vector<Snowflake> all, known;
  for (const Value& message : walk.messages()) all.push_back(id_of(message["id"]));
  for (const store::Message& message : list.messages) known.push_back(message.id);
  const bool is_loaded_again = walk.is_here() && !walk.server.weather;  // after a purge
  if (known.empty()) return is_loaded_again ? "the list is empty" : "";
  if (std::ranges::adjacent_find(known, std::greater_equal{}) != known.end()) return "the list isn't in order";
  if (!std::ranges::includes(all, known)) return "the list has a message that the server lacks";
  for (const Snowflake id : all) {
    const bool must_be_there = list.covers(id) && (list.is_live() || id <= list.place_end);
    if (must_be_there && !std::ranges::binary_search(known, id)) return "messages are missing within the list";
  }
  return list.is_live() && known.back() != all.back() ? "a live list lacks the newest message" : "";
}

std::string view_is_filled(Walk& walk) {
  constexpr float HIGHEST_ROW = 150;  // with a line above it that says the day
  if (!walk.is_here()) return "";
  std::vector<std::string> all;
  for (const Value& message : walk.messages())
    if (const auto text = message["content"].text(); text.starts_with("line "))
      all.emplace_back(text.substr(0, text.find('.')));
  const std::vector<Line> lines = walk.view();
  if (lines.empty()) return "nothing shows";
  const auto shown = std::ranges::search(all, lines, {}, {}, &Line::text);
  if (shown.empty()) return fmt::format("lines are missing between {} and {}", lines.front().text, lines.back().text);
  if (lines.front().y > CHAT_TOP + HIGHEST_ROW && shown.begin() != all.begin())
    return "nothing shows above " + lines.front().text;
  if (lines.back().y < walk.chat_bottom() - HIGHEST_ROW && shown.end() != all.end())
    return "nothing shows below " + lines.back().text;
  return "";
}

std::string view_rests(Walk& walk) {
  const std::vector<Line> before = walk.view();
  walk.pass(40s, 5s);
  const std::vector<Line> lines = walk.view();
  if (lines == before) return "";
  const auto tell = [](const std::vector<Line>& lines) {
    return lines.empty() ? "nothing" : fmt::format("{} at {}", lines.front().text, lines.front().y);
  };
  return fmt::format("the view moves from {} to {}", tell(before), tell(lines));
}

std::string client_stops_asking(Walk& walk) {
  const auto asked = [&] { return walk.server.seen("/channels/111/messages").size(); };
  const size_t before = asked();
  walk.pass(20s, 5s);
  return asked() == before ? "" : "the client keeps asking for messages";
}

using Rule = std::string (*)(Walk&);
constexpr Rule RULES_AT_REST[] = {view_is_filled, view_rests, client_stops_asking};

std::string finding(Walk& walk) {
  walk.pass(5s);
  const std::string wrong = list_holds_what_the_server_has(walk);
  if (!wrong.empty() || walk.server.weather) return wrong;
  walk.ana.screen.advance(3);  // ends the highlight after a jump
  walk.pass(5s);
  for (int i = 0; i < 20 && walk.list().loading(); ++i) walk.pass(2s);  // the client asks for a page every two seconds
  if (!walk.ana.shows(walk.wanted)) return fmt::format("\"{}\" doesn't show", walk.wanted);
  for (const Rule rule : RULES_AT_REST)
    if (const std::string found = rule(walk); !found.empty()) return found;
  return "";
}

// The client treats today's messages otherwise, so each walk begins at the same time of the day.
void wait_for_noon() {
  constexpr std::time_t DAY = 86'400, NOON = DAY / 2;
  MadeClock().pass(std::chrono::seconds((DAY + NOON - std::time(nullptr) % DAY) % DAY));
}

}

TEST_CASE("on random walks through old messages, a user sees what the server has, and stays where they read") {
  constexpr int STEPS_OF_WALK = 25;
  unsigned first = 10, walks = 3;  // these lead past gaps that have to be filled, and to newest messages that are gone
  if (const char* wanted = std::getenv("TALVERNO_WALKS")) std::sscanf(wanted, "%u %u", &first, &walks);
  for (unsigned seed = first; seed < first + walks; ++seed) {
    wait_for_noon();
    Walk walk;
    Dice dice(seed);
    if (dice.once_in(2)) walk.make_window_high();
    std::string story, found;
    for (int i = 0; i < STEPS_OF_WALK && found.empty(); ++i) {
      walk.wanted.clear();
      const std::string told = dice.one_of(STEPS)(walk, dice);
      if (told.empty()) continue;
      story += "\n  " + told;
      found = finding(walk);
    }
    CHECK_MESSAGE(found.empty(), fmt::format("walk {}: {}. The user's steps:{}", seed, found, story));
  }
}

}
