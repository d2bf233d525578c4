#include <cstdlib>
#include <fstream>
#include <sstream>
#include <thread>

#include <doctest/doctest.h>
#include <fcntl.h>
#include <fmt/ranges.h>
#include <sched.h>
#include <unistd.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/toasts.h"
#include "backend/link.h"
#include "calls/connection.h"
#include "calls/golive/golive.h"
#include "calls/ringing.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/records.h"
#include "discord/testing/voice_states.h"
#include "local/prefs/voice.h"
#include "main/frame_steps.h"
#include "platform/capture/testing/x11_desktop.h"
#include "platform/sound_server_test.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "testing/client.h"
#include "voice/call/engine.h"
#include "voice/testing/voice_server.h"

// Whole clients with real engines and real sockets, some of them behind a line that fails for a while. This takes long
// and needs a process of its own, so ctest runs it by its name (client/lost_network) and the folder's run skips it.
// LOSSES="5 20 45 130" sets how many seconds the line fails; 10 s later all must be well.
namespace {

using namespace std::chrono_literals;
using namespace discord::testing;
using Clock = std::chrono::steady_clock;
using discord::model::Snowflake;

void run(const std::string& command) {
  REQUIRE_MESSAGE(std::system(("set -e; " + command).c_str()) == 0, command);
}

// A network namespace: threads started from a thread inside it have their sockets there, too.
class Network {
 public:
  // Moves this thread into the new network. Without root, it must be the only thread of the process.
  static Network make() {
    const auto user = getuid(), group = getgid();
    if (unshare(CLONE_NEWNET) != 0) {
      REQUIRE(unshare(CLONE_NEWUSER | CLONE_NEWNET) == 0);
      // Xvfb wants a group that exists.
      for (const auto& [file, words] : {std::pair{"uid_map", fmt::format("0 {} 1", user)},
                                        {"setgroups", "deny"},
                                        {"gid_map", fmt::format("0 {} 1", group)}})
        REQUIRE((std::ofstream(std::string("/proc/self/") + file) << words << std::flush));
    }
    run("echo 1 > /proc/sys/net/ipv4/conf/all/route_localnet");
    return Network();
  }

  void enter() const { REQUIRE(setns(file_, CLONE_NEWNET) == 0); }
  std::string path() const { return fmt::format("/proc/{}/fd/{}", getpid(), file_); }

 private:
  int file_ = open("/proc/thread-self/ns/net", O_RDONLY);
};

// A network that reaches the servers of the home network, also under 127.0.0.1, by a line that can swallow everything.
class Line {
 public:
  Line(const Network& home, int number) : home_(home), number_(number), far_(Network::make()) {
    home.enter();
    run(fmt::format("ip link add v{0} address {1} type veth peer name v{0} address {2} netns {3}; "
                    "ip address add 10.77.{0}.1/24 dev v{0}; ip link set v{0} up",
                    number, NEAR, FAR, far_.path()));
    far_.enter();
    run(fmt::format("ip address add 10.77.{0}.2/24 dev v{0}; ip link set v{0} up; "
                    "ip route add 127.0.0.1 via 10.77.{0}.1 src 10.77.{0}.2",
                    number));
    home.enter();
    mend();
  }

  auto make(auto&& what) const {
    far_.enter();
    auto made = what();
    home_.enter();
    return made;
  }

  void cut() const { lead_to(NOWHERE, NOWHERE); }
  void mend() const { lead_to(NEAR, FAR); }

 private:
  static constexpr const char *NEAR = "02:00:00:00:00:01", *FAR = "02:00:00:00:00:02", *NOWHERE = "02:00:00:00:00:03";

  void lead_to(const char* near, const char* far) const {
    constexpr const char* LEAD = "ip neighbour replace 10.77.{0}.{1} lladdr {2} nud permanent dev v{0}";
    run(fmt::format(fmt::runtime(LEAD), number_, 2, far));
    far_.enter();
    run(fmt::format(fmt::runtime(LEAD), number_, 1, near));
    home_.enter();
  }

  const Network& home_;
  const int number_;
  const Network far_;
};

// A client with everything but a window.
struct SignedIn {
  SignedIn(ChatServer& server, const std::string& name) : token(server.add_user(name, name)) {
    server.with_world([&](World& world) { id = world.person_by_token(token)->id; });
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
    app.state<prefs::VoicePrefs>().voice_isolation = false;  // it would remove the test's hum as noise
    app::login_with_token(app, token, server.address());
  }

  void frame() {
    screen.frame([&](toolkit::Context& ctx) { client::run_frame(app, ctx); });
  }
  bool hears(const SignedIn& other) { return voice_call::is_connected(app) && voice_call::is_speaking(app, other.id); }

  const std::string token;
  Snowflake id{};
  toolkit::testing::Harness screen;
  app::App app{screen.ctx(), backend::spawn_network_thread(false)};
};

// Two people who want to talk. The first one's line will fail.
struct Friends {
  Friends(const Network& home, ChatServer& server, int number)
      : line(home, number),
        server(server),
        ana(line.make([&] { return std::make_unique<SignedIn>(server, fmt::format("ana{}", number)); })),
        ben(std::make_unique<SignedIn>(server, fmt::format("ben{}", number))) {
    server.with_world([&](World& world) {
      Guild& kitchen = world.guilds.at(KITCHEN);
      const auto add = [&](const char* name) {
        return add_channel(world, kitchen, json::object({{"name", name}, {"type", 2}})).id;
      };
      lounge = add("Lounge");
      porch = add("Porch");
      Channel& channel = world.channels[private_talk = new_id()];
      channel.id = private_talk;
      channel.people = {ana->id, ben->id};
      channel.record = json::object({{"id", private_talk}, {"type", 1}, {"last_message_id", nullptr}});
      for (const Snowflake person : channel.people)
        world.tell(person, "CHANNEL_CREATE", conversation_record(world, channel, person));
    });
  }

  void join(SignedIn& who, Snowflake channel) const { voice_call::join_voice(who.app, channel); }
  void join_both(Snowflake channel) const {
    join(*ben, channel);
    join(*ana, channel);
  }
  void move_both(Snowflake channel) const {
    server.with_world([&](World& world) {
      for (const Snowflake person : {ana->id, ben->id})
        join_voice(world, world.channels.at(channel), person, voice_state_of(world, person)->session);
    });
  }

  bool are_together() const { return ana->hears(*ben) && ben->hears(*ana); }

  const Line line;
  ChatServer& server;
  const std::unique_ptr<SignedIn> ana, ben;
  Snowflake lounge{}, porch{}, private_talk{};
};

bool goes_live(SignedIn& who) {
  const auto& own = who.app.state<golive::Streams>().own;
  if (!own)
    golive::start_streaming(who.app,
                            {.source = voice::loaded_engine()->share_sources().value().front(), .with_audio = false});
  return own && own->live;
}

bool watches(SignedIn& who, const SignedIn& streamer) {
  const golive::WatchedStream* const stream = golive::find_watched(who.app, streamer.id);
  if (!stream) golive::start_watching(who.app, streamer.id);
  return stream && stream->live;
}

bool is_connecting(const SignedIn& who) {
  const auto* call = voice_call::current(const_cast<SignedIn&>(who).app);
  return call && call->attempt;
}

using Step = void (*)(Friends&);
using Condition = bool (*)(Friends&);

constexpr Step NOTHING = [](Friends&) {};
constexpr Step BOTH_JOIN = [](Friends& two) { two.join_both(two.lounge); };
constexpr Step BEN_JOINS = [](Friends& two) { two.join(*two.ben, two.lounge); };
constexpr Step ANA_JOINS = [](Friends& two) { two.join(*two.ana, two.lounge); };
constexpr Step BEN_CALLS = [](Friends& two) { voice_call::start_call(two.ben->app, two.private_talk); };
constexpr Step ANA_PICKS_UP = [](Friends& two) { voice_call::accept_call(two.ana->app, two.private_talk); };
constexpr Condition ARE_TOGETHER = [](Friends& two) { return two.are_together(); };
constexpr Condition BEN_IS_THERE = [](Friends& two) { return voice_call::is_connected(two.ben->app); };
constexpr Condition ANA_IS_RUNG = [](Friends& two) { return voice_call::incoming_ring(two.ana->app).has_value(); };

// The line fails once `begin` has led to `is_ready`, and then `at_last` to `is_time`.
struct Moment {
  const char* name;
  Step begin;
  Condition is_ready;
  Step meanwhile = NOTHING;   // just after the line has failed
  Step afterwards = NOTHING;  // when it is back
  Step at_last = NOTHING;
  Condition is_time = [](Friends&) { return true; };
};

constexpr Moment MOMENTS[] = {
    {"joining", BEN_JOINS, BEN_IS_THERE, ANA_JOINS},
    {"connecting", BEN_JOINS, BEN_IS_THERE, NOTHING, NOTHING, ANA_JOINS,
     [](Friends& two) { return is_connecting(*two.ana); }},
    {"talking", BOTH_JOIN, ARE_TOGETHER},
    {"calling", [](Friends& two) { voice_call::start_call(two.ana->app, two.private_talk); },
     [](Friends& two) { return voice_call::incoming_ring(two.ben->app).has_value(); }, NOTHING,
     [](Friends& two) { voice_call::accept_call(two.ben->app, two.private_talk); }},
    {"being called", BEN_CALLS, ANA_IS_RUNG, NOTHING, ANA_PICKS_UP},
    {"picking up", BEN_CALLS, ANA_IS_RUNG, ANA_PICKS_UP},
    {"streaming", BOTH_JOIN, [](Friends& two) { return two.are_together() && goes_live(*two.ana); }},
    {"watching", BOTH_JOIN,
     [](Friends& two) { return two.are_together() && goes_live(*two.ben) && watches(*two.ana, *two.ben); }},
    {"being moved", BOTH_JOIN, ARE_TOGETHER, [](Friends& two) { two.move_both(two.porch); }},
    {"changing channels", BOTH_JOIN, ARE_TOGETHER, [](Friends& two) { two.join_both(two.porch); }},
};

// Everybody's sound comes from one microphone, which hums.
struct Neighbourhood {
  Neighbourhood() {
    sound.plug_in("room");
    sound.shell("pactl load-module module-sine sink=room frequency=440 >/dev/null");
    sound.shell("pactl load-module module-remap-source master=room.monitor source_name=microphone >/dev/null");
    voices.set_patience(1min);  // what TCP sends again comes long after the sound
    server.serve_calls({.admit =
                            [this](uint64_t room, uint64_t group, uint64_t user, std::string session) {
                              const auto [token, endpoint] = voices.admit(room, group, user, std::move(session));
                              return VoiceRooms::Pass{token, endpoint};
                            },
                        .dismiss = [this](uint64_t room, uint64_t user) { voices.dismiss(room, user); }});
    for (const Moment& moment : MOMENTS)
      friends.push_back(std::make_unique<Friends>(home, server, int(&moment - MOMENTS) + 1));
  }

  ~Neighbourhood() {
    for (const auto& two : friends)
      for (SignedIn* client : {&*two->ana, &*two->ben}) voice_call::leave_voice(client->app);
    friends.clear();
    if (voice::Engine* engine = voice::loaded_engine()) engine->finish(1min);
    CHECK(fmt::format("{}", fmt::join(voices.complaints(), "\n")) == "");
  }

  void frames() {
    for (const auto& two : friends)
      for (SignedIn* client : {&*two->ana, &*two->ben}) client->frame();
    std::this_thread::sleep_for(20ms);
  }

  bool until(auto&& condition, std::chrono::seconds limit = 60s) {
    for (const auto end = Clock::now() + limit; Clock::now() < end; frames())
      if (condition()) return true;
    return false;
  }

  const Network home = Network::make();
  const bool has_loopback = (run("ip link set lo up"), true);  // before a server asks for 127.0.0.1
  capture::testing::X11Desktop desktop{{320, 200}};
  sound_test::SoundServer sound;
  voice::testing::VoiceServer voices;
  ChatServer server;
  std::vector<std::unique_ptr<Friends>> friends;
};

std::string told(SignedIn& client) {
  std::string all;
  for (const app::Toast& toast : client.app.state<app::Toasts>().list) all += " | " + std::string(toast.text.shown());
  return all;
}

void lose_network(std::chrono::seconds loss) {
  Neighbourhood all;
  for (const auto& two : all.friends)
    REQUIRE(all.until([&] {
      return two->ana->app.state<app::Session>().connection == app::Connection::Connected &&
             two->ben->app.state<app::Session>().connection == app::Connection::Connected;
    }));
  const auto go_through = [&](Step Moment::* step, Condition Moment::* condition, Step Moment::* then) {
    for (size_t i = 0; i < std::size(MOMENTS); ++i) (MOMENTS[i].*step)(*all.friends[i]);
    for (size_t i = 0; i < std::size(MOMENTS); ++i) {
      INFO(std::string(MOMENTS[i].name));
      REQUIRE(all.until([&] { return (MOMENTS[i].*condition)(*all.friends[i]); }));
      if (!then) continue;
      all.friends[i]->line.cut();
      (MOMENTS[i].*then)(*all.friends[i]);
    }
  };
  go_through(&Moment::begin, &Moment::is_ready, nullptr);
  go_through(&Moment::at_last, &Moment::is_time, &Moment::meanwhile);
  all.until([] { return false; }, loss);

  for (const auto& two : all.friends) two->line.mend();
  for (const Moment& moment : MOMENTS) moment.afterwards(*all.friends[size_t(&moment - MOMENTS)]);
  const auto back = Clock::now();
  std::vector<std::optional<double>> seconds(std::size(MOMENTS));
  all.until([&] {
    for (size_t i = 0; i < seconds.size(); ++i)
      if (!seconds[i] && all.friends[i]->are_together())
        seconds[i] = std::chrono::duration<double>(Clock::now() - back).count();
    return std::ranges::all_of(seconds, &std::optional<double>::has_value);
  });
  for (size_t i = 0; i < seconds.size(); ++i) {
    Friends& two = *all.friends[i];
    MESSAGE(fmt::format("{} s, {}: {:.1f} s{}{}", loss.count(), MOMENTS[i].name, seconds[i].value_or(-1),
                        told(*two.ana), told(*two.ben)));
    CHECK(seconds[i].has_value());
    if (std::getenv("LOSSES")) CHECK(seconds[i].value_or(99) <= 10);
  }
}

}

TEST_CASE("lost network: whoever was in a call or on the way there is back in it soon after" * doctest::skip()) {
  if (std::system("unshare --map-root-user --net true 2>/dev/null") != 0) {
    MESSAGE("skipped: no network namespace can be made here");
    return;
  }
  const char* const wanted = std::getenv("LOSSES");
  std::istringstream losses(wanted ? wanted : "5");
  for (int seconds = 0; losses >> seconds;) lose_network(std::chrono::seconds(seconds));
}
