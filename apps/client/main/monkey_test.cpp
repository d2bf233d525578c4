// A monkey test: random clicks, keys and window sizes from a seed, while the server removes things that are in use.
// Every fifth seed runs in the demo, and every second one also gets nonsense from the server. Nothing may crash,
// assert, keep asking the server or give two widgets one id. For a long run, also under the address sanitizer:
//   TALVERNO_MONKEY="FIRST_SEED ROUNDS [MOST_MINUTES]" client_tests -tc='*monkey*'
// With TALVERNO_MONKEY_TELLS set, it names every step.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <map>
#include <random>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/account/session.h"
#include "app/navigation.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/settings.h"
#include "discord/routes/roles.h"
#include "discord/testing/edits.h"
#include "discord/testing/mutation.h"
#include "store/channels.h"
#include "testing/cage.h"
#include "testing/demo_account.h"
#include "testing/sights.h"
#include "testing/walk.h"
#include "text/i18n.h"

namespace {

using namespace discord::testing;
using toolkit::Key, toolkit::Modifiers, toolkit::PointerButton, toolkit::Vec2, toolkit::WidgetNode;

struct Stroke {
  Key key;
  Modifiers modifiers{};
};
constexpr Stroke STROKES[] = {{Key::Escape},
                              {Key::Enter},
                              {Key::Enter},
                              {Key::Tab},
                              {Key::Tab, {.shift = true}},
                              {Key::Space},
                              {Key::ArrowUp},
                              {Key::ArrowDown},
                              {Key::ArrowLeft},
                              {Key::ArrowRight},
                              {Key::Backspace},
                              {Key::PageUp},
                              {Key::A, {.ctrl = true}},
                              {Key::K, {.ctrl = true}},
                              {Key::F, {.ctrl = true}},
                              {Key::R, {.ctrl = true}},
                              {Key::Comma, {.ctrl = true}},
                              {Key::ArrowLeft, {.alt = true}}};
constexpr const char* WORDS[] = {"soup",
                                 "ben",
                                 "@",
                                 "#",
                                 ":te",
                                 "/",
                                 " ",
                                 "-1",
                                 "99999999999999999999",
                                 "from:",
                                 "||**`",
                                 "שלום 👩‍👩‍👧",
                                 "https://example.org/a",
                                 "<@1> <#111> <t:1:R>"};
constexpr std::string_view ACCOUNTS[] = {"ben", "ana", "ana", testing::DEMO, "ana"};
constexpr Vec2 SIZES[] = {{1280, 800}, {940, 560}, {1920, 1080}, {470, 280}};  // the last: the smallest, zoomed in

class Monkey {
 public:
  Monkey(unsigned seed, std::map<std::string, int>& uses)
      : random_(seed), uses_(uses), account_(ACCOUNTS[seed % std::size(ACCOUNTS)]), me_(server_, account_) {
    furnish_for_sights(server_);
    if (seed % 2 == 0) server_.gateway.mutate = Mutation(seed);
    const testing::Sight& first = any_sight();
    if (first.scene.arrange && account_ == "ana") first.scene.arrange(server_, me_);
    go_to(first);
  }

  bool is_signed_in() { return me_.app.state<app::Session>().wanted; }

  void step() {
    const size_t lot = below(100);
    if (lot < 62)
      use_a_widget(lot < 9 ? PointerButton::Secondary : PointerButton::Primary);
    else if (lot < 74)
      press(one_of(STROKES));
    else if (lot < 85)
      me_.screen.type(note(one_of(WORDS)));
    else if (lot < 92)
      me_.screen.wheel({0, float(below(1600)) - 1000});
    else if (lot < 95)
      me_.screen.resize(one_of(SIZES));
    else if (lot < 96)
      meddle();
    else if (lot < 99)
      go_sightseeing();
    else
      open_settings();
    me_.screen.advance(0.3);
    // Often the next thing happens while answers are still on their way.
    below(3) ? server_.settle() : me_.frame();
    // Nonsense from the server may list a thing twice, which gives its two widgets one id.
    if (testing::has_met_double_ids(me_.screen.ctx()) && !server_.gateway.mutate)
      throw std::logic_error(fmt::format("two widgets have one id, after {}", fmt::join(last_steps_, testing::THEN)));
  }

 private:
  size_t below(size_t end) { return random_() % end; }
  template <class T, size_t N> T one_of(const T (&all)[N]) { return all[below(N)]; }

  std::string note(std::string what) {
    if (std::getenv("TALVERNO_MONKEY_TELLS")) std::fprintf(stderr, "monkey: %s\n", what.c_str());
    constexpr size_t REMEMBERED = 20;
    if (last_steps_.size() == REMEMBERED) last_steps_.pop_front();
    return last_steps_.emplace_back(std::move(what));
  }

  void press(const Stroke& stroke) {
    note(fmt::format("key {}", int(stroke.key)));
    me_.screen.key(stroke.key, stroke.modifiers);
  }

  // Returns when the newest layer appeared.
  int note_layers(const std::vector<WidgetNode>& widgets) {
    std::map<uint64_t, int> now;
    int newest = 0;
    for (const WidgetNode& each : widgets)
      newest = std::max(newest, now[each.layer.value] = appeared_.try_emplace(each.layer.value, clicks_).first->second);
    appeared_ = std::move(now);
    ++clicks_;
    return newest;
  }

  // Uses a widget of the dialog or menu that opened last. Of a few random ones it takes the one that was used least, to
  // get into every corner.
  void use_a_widget(PointerButton button) {
    auto widgets = me_.screen.widgets();
    std::erase_if(widgets, [](const WidgetNode& each) { return each.kind == WidgetNode::Label || !each.enabled; });
    if (widgets.empty()) return;
    if (const int newest = note_layers(widgets); below(12))
      std::erase_if(widgets, [&](const WidgetNode& each) { return appeared_[each.layer.value] != newest; });
    const WidgetNode* chosen = &widgets[below(widgets.size())];
    for (int tries = 0; tries < 4; ++tries)
      if (const WidgetNode& other = widgets[below(widgets.size())]; uses_[other.label] < uses_[chosen->label])
        chosen = &other;
    ++uses_[note(chosen->label)];
    me_.screen.move(chosen->rect.center());
    me_.frame();
    me_.screen.press(button);
    me_.frame();
    me_.screen.release(button);
    me_.frame();
  }

  const testing::Sight& any_sight() { return testing::sights()[below(testing::sights().size())]; }

  // Goes as far as the way still exists. Often the server changes something just when the dialog is open.
  void go_to(const testing::Sight& sight) {
    try {
      walk(me_, testing::with_cast(note(std::string(sight.way)), account_ == testing::DEMO));
    } catch (const testing::OutOfReach& end) {
      note(end.what());
    }
    if (below(3) == 0) meddle();
  }

  void go_sightseeing() {
    walk(me_, "press Escape > press Escape > press Escape");
    me_.screen.resize(SIZES[below(std::size(SIZES) - 1)]);
    const Snowflake start = account_ == testing::DEMO ? Snowflake{12} : GENERAL;
    if (store::channel(me_.app.store(), start)) app::open_view(me_.app, store::guild_of(me_.app.store(), start), start);
    go_to(any_sight());
  }

  // Random clicks alone would seldom get into the settings.
  void open_settings() {
    const app::Place place = app::place(me_.app);
    note("settings");
    if (place.channel && below(3) == 0) return me_.app.later(app::wishes::OpenChannelSettings{*place.channel});
    if (place.guild) me_.app.later(app::wishes::OpenServerSettings{*place.guild});
  }

  void meddle() {
    World& world = server_.world;
    const app::Place place = app::place(me_.app);
    const auto guild = world.guilds.find(place.guild.value_or(Snowflake{}));
    const auto channel = world.channels.find(place.channel.value_or(Snowflake{}));
    const size_t lot = below(13);
    note(fmt::format("the server meddles, {}", lot));
    if (lot < 3) return server_.fault("/", {.status = lot == 0 ? 500 : 403, .code = 50013});
    if (lot == 3) return server_.gateway.drop({});
    if (guild == world.guilds.end()) return;
    if (lot < 7 && channel != world.channels.end()) return remove_channel(world, channel->second);
    if (lot < 9) {
      const Snowflake role = below(2) ? MODERATORS : COOKS;
      return void(server_.ask("ana", "DELETE", fmt::format("/guilds/{}/roles/{}", guild->first.value, role.value)));
    }
    if (lot == 9) return remove_guild(world, guild->second);
    const uint64_t left_to_everyone = below(2) << discord::model::VIEW_CHANNEL;
    if (lot == 10)
      change_role(world, guild->second, guild->first,
                  json::object({{"permissions", std::to_string(left_to_everyone)}}));
    guild->second.record.set("owner_id", server_.person(lot < 12 ? "cleo" : "ana").id);
    tell_guild_changed(world, guild->second);
  }

  std::mt19937 random_;
  std::map<std::string, int>& uses_;  // by label, in all rounds
  std::map<uint64_t, int> appeared_;  // by layer: after how many clicks
  int clicks_ = 0;
  std::deque<std::string> last_steps_;  // kept since a seed may go another way next time: some labels contain the time
  std::string_view account_;
  testing::Server server_;
  testing::SignedIn me_;
};

}

TEST_CASE("a monkey breaks nothing") {
  constexpr int STEPS = 250;
  unsigned first_seed = 1, rounds = 20, most_minutes = 600;
  if (const char* wanted = std::getenv("TALVERNO_MONKEY"))
    std::sscanf(wanted, "%u %u %u", &first_seed, &rounds, &most_minutes);
  const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(most_minutes);
  const testing::Cage cage;
  std::map<std::string, int> uses;
  unsigned seed = first_seed;
  for (; seed < first_seed + rounds && std::chrono::steady_clock::now() < end; ++seed) {
    CAPTURE(seed);
    Monkey monkey(seed, uses);
    for (int step = 0; step < STEPS && monkey.is_signed_in(); ++step) REQUIRE_NOTHROW(monkey.step());
  }
  i18n::set_language("en-US");
  MESSAGE("it met ", uses.size(), " different controls in ", seed - first_seed, " rounds");
}
