#include <algorithm>
#include <cstdio>
#include <ctime>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/navigation.h"
#include "backend/events/session.h"
#include "discord/model/message.h"
#include "discord/testing/heavy_account.h"
#include "main/event_handlers.h"
#include "store/messages.h"
#include "testing/signed_in.h"
#include "ui/chat/actions/share_dialog.h"
#include "ui/chat/list/message_list.h"
#include "ui/quick_switcher/quick_switcher.h"

// What everyday actions in the whole client cost with 200 servers, compared with two. Where the second column is much
// larger, something grows faster than the work.
namespace {

using namespace discord::testing;
using discord::model::Message;
using ::testing::SignedIn;

constexpr int FRAMES = 60;
constexpr size_t PAGE = 50;

double processor_ms() {
  timespec time{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
}

struct Cost {
  double first = 0, usual = 0;  // the slowest of the first three frames, and the median of the others
};

void receive(SignedIn& client, const char* name, const json::Value& data) {
  client::handle_event(client.app,
                       base::Parcel::of(backend::events::Gateway{discord::gateway::Dispatch{name, to_text(data)}}));
}

struct Scene {
  const char* name;
  void (*begin)(SignedIn&) = [](SignedIn&) {};
  void (*before_frame)(SignedIn&, int frame) = [](SignedIn&, int) {};
};

constexpr toolkit::Vec2 RAIL{36, 400}, CHANNELS{200, 400}, MEMBERS{1200, 400};

void turn_wheel(SignedIn& client, toolkit::Vec2 over, int frame) {
  client.screen.move(over);
  client.screen.wheel({0, frame % 40 < 20 ? -300.f : 300.f});
}

// Somebody writes in a channel that isn't open.
void write_elsewhere(SignedIn& client, int frame) {
  receive(client, "MESSAGE_CREATE",
          json::object({{"id", new_id()},
                        {"channel_id", RECIPES},
                        {"guild_id", KITCHEN},
                        {"author", json::object({{"id", 7'000'000 + frame}, {"username", "passer-by"}})},
                        {"member", json::object({{"roles", json::list()}})},
                        {"content", "soup"},
                        {"type", 0}}));
}

void change_presence(SignedIn& client, int frame) {
  const auto& friends = client.app.store()->relationships;
  if (!friends.empty())
    receive(client, "PRESENCE_UPDATE",
            json::object(
                {{"user", json::object({{"id", friends.begin()->first}})}, {"status", frame % 2 ? "online" : "idle"}}));
}

constexpr Scene SCENES[] = {
    {"at rest"},
    {"the servers scroll", {}, [](SignedIn& client, int frame) { turn_wheel(client, RAIL, frame); }},
    {"the channels scroll", {}, [](SignedIn& client, int frame) { turn_wheel(client, CHANNELS, frame); }},
    {"the members scroll", {}, [](SignedIn& client, int frame) { turn_wheel(client, MEMBERS, frame); }},
    {"messages elsewhere", {}, write_elsewhere},
    {"friends' page", [](SignedIn& client) { app::open_home_page(client.app, app::HomePage::Friends); }},
    {"  while presences change", {}, change_presence},
    {"quick switcher", [](SignedIn& client) { ui::quick_switcher::open(client.app); }},
    {"  with a word that is nowhere", [](SignedIn& client) { client.screen.type("zzz"); }},
    {"forward dialog",
     [](SignedIn& client) {
       ui::quick_switcher::toggle(client.app);
       app::open_view(client.app, KITCHEN, GENERAL);
       client.settle();
       const auto* history = store::history(client.app.store(), GENERAL);
       ui::chat::share_dialog::forward(client.app, GENERAL, history->messages.back().id);
     }},
    {"  while somebody types", {}, [](SignedIn& client, int frame) { client.screen.type(frame % 9 ? "a" : " "); }},
};

Cost play(SignedIn& client, const Scene& scene) {
  client.settle();
  if (scene.begin) scene.begin(client);
  std::vector<double> times;
  for (int frame = 0; frame < FRAMES; ++frame) {
    const double begun = processor_ms();
    if (scene.before_frame) scene.before_frame(client, frame);
    client.frame();
    times.push_back(processor_ms() - begun);
  }
  const auto usual = times.begin() + 3;
  const double first = *std::max_element(times.begin(), usual);
  std::sort(usual, times.end());
  return {first, usual[(times.end() - usual) / 2]};
}

struct Account {
  ::testing::Server server;
  std::optional<SignedIn> ana;

  explicit Account(bool is_heavy) {
    if (is_heavy) burden(server.world);
    ana.emplace(server, "ana");
  }
};

}

TEST_CASE("bench: heavy account, frames") {
  Account light(false), heavy(true);
  std::printf("%-34s %24s %24s\n", "ms a frame: the first ones, usual", "in 2 servers", "in 200");
  for (const Scene& scene : SCENES) {
    const Cost small = play(*light.ana, scene), large = play(*heavy.ana, scene);
    std::printf("%-34s %12.2f %11.2f %12.2f %11.2f\n", scene.name, small.first, small.usual, large.first, large.usual);
  }
}

TEST_CASE("bench: heavy account, a long history and full embeds") {
  Account heavy(true);
  SignedIn& ana = *heavy.ana;
  app::open_view(ana.app, CROWD, CHATTER);
  ana.settle();
  const std::span<const json::Value> all = heavy.server.world.channels.at(CHATTER).messages;
  std::vector<double> pages;
  for (size_t end = all.size() - PAGE; end >= PAGE; end -= PAGE) {
    std::vector<Message> page;
    for (const json::Value& message : all.subspan(end - PAGE, PAGE)) page.push_back(message.as<Message>().value());
    const auto question = store::ask_for_older(ana.app.store(), CHATTER);
    const double begun = processor_ms();
    store::apply_message_page(ana.app.store(), CHATTER, question, std::move(page));
    ana.frame();
    pages.push_back(processor_ms() - begun);
  }
  std::printf("an older page: %.1f ms with 1,000 messages, %.1f with 9,000\n", pages[20], pages[180]);

  const double begun = processor_ms();
  app::open_view(ana.app, CROWD, CHARTS);
  ana.settle();
  std::printf("a channel full of embeds opens in %.0f ms\n", processor_ms() - begun);
}
