// A blind user's way through the client: only keys, and what the accessible objects report over D-Bus.
#include <chrono>
#include <cstdlib>
#include <thread>

#include <doctest/doctest.h>
#include <fmt/format.h>

#include "backend/link.h"
#include "base/json/writer.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "main/frame_steps.h"
#include "platform/screen_reader/bridge.h"
#include "platform/screen_reader/testing/listener.h"
#include "shellglue/accessible_tree.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "text/i18n.h"
#include "toolkit/testing.h"
#include "toolkit/widget_details.h"

namespace {

using namespace std::chrono_literals;
using i18n::translate;
using screen_reader::testing::Listener, screen_reader::testing::Object;
using toolkit::Context, toolkit::Key, toolkit::Modifiers;
namespace furniture = discord::testing;

class BlindUser {
 public:
  explicit BlindUser(const char* language) {
    i18n::set_language(language);
    fonts::install_fonts(screen_.ctx(), language);
    palette::apply(palette::for_theme("dark"), screen_.ctx());
    server_.with_world(furniture::furnish);
    listener_.listen();
    REQUIRE(until([&] { return bridge_.is_active() && listener_.has_program(); }));
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);  // a test's login must not get into a real keyring
    toolkit::set_listener(screen_.ctx(), true);
  }
  ~BlindUser() { i18n::set_language("en-US"); }

  bool until(auto&& condition) {
    for (const auto end = std::chrono::steady_clock::now() + 20s; std::chrono::steady_clock::now() < end;) {
      frame();
      if (condition()) return true;
      std::this_thread::sleep_for(5ms);
    }
    return false;
  }

  void press(Key key, Modifiers held = {}) {
    screen_.key(key, held);
    for (int i = 0; i < 4; ++i) frame();
  }
  void type(std::string_view text) {
    screen_.type(text);
    for (int i = 0; i < 4; ++i) frame();
  }

  // Waits until the control is there, then goes to it with the key `step`. Without a key it uses Tab, and the arrow
  // keys within lists. `name` is only the beginning of the control's name.
  void go_to(std::string_view name, std::optional<Key> step = {}) {
    REQUIRE_MESSAGE(until([&] { return has(name); }), name);
    std::string passed;
    for (int i = 0; i < 250; ++i) {
      const std::string here = local_focus();
      if (here.starts_with(name)) return expect(name);
      passed += " > " + here;
      if (step) {
        press(*step);
        continue;
      }
      const uint64_t list = list_of_focus();
      if (list) press(Key::ArrowDown);
      if (local_focus() != here) continue;
      press(Key::Tab);
      if (const uint64_t next = list_of_focus(); next && next != list) press(Key::Home);
    }
    FAIL(fmt::format("the keyboard doesn't come to \"{}\":{}", name, passed));
  }
  void choose(std::string_view name, std::optional<Key> step = {}) {
    go_to(name, step);
    press(Key::Enter);
  }

  // Checks that the screen reader is told that this control has the focus.
  void expect(std::string_view name) {
    const bool is_told = until([&] {
      for (const Object& object : listener_.objects())
        if (object.is(screen_reader::testing::FOCUSED)) return object.name.starts_with(name);
      return false;
    });
    CHECK_MESSAGE(is_told, name);
  }
  bool hears(std::string_view part) {
    return until([&] {
      for (const std::string& told : listener_.take_events())
        if (told.starts_with("showing 1") && told.contains(part)) return true;
      return false;
    });
  }

  bool has(std::string_view name) const {
    return std::ranges::any_of(tree_.nodes, [&](const auto& node) { return node.name.starts_with(name); });
  }

  std::string local_focus() const {
    for (const auto& node : tree_.nodes)
      if (node.is_focused) return node.name;
    return {};
  }

  uint64_t list_of_focus() const {
    auto node = std::ranges::find(tree_.nodes, true, &screen_reader::Node::is_focused);
    for (; node != tree_.nodes.end() && node != tree_.nodes.begin(); node = tree_.nodes.begin() + node->parent)
      if (node->role == screen_reader::Role::List) return node->id;
    return 0;
  }

  furniture::ChatServer& server() { return server_; }

 private:
  void frame() {
    const auto& output = screen_.frame([&](Context& ctx) { client::run_frame(app_, ctx); });
    tree_ = shellglue::accessible_tree(screen_.ctx(), output.platform, {.title = "TalVerno"});
    bridge_.show(tree_);
  }

  furniture::ChatServer server_;
  toolkit::testing::Harness screen_;
  app::App app_{screen_.ctx(), backend::spawn_network_thread(false)};
  Listener listener_;
  screen_reader::Bridge bridge_{"TalVerno", [] {}};
  screen_reader::Tree tree_;
};

void post(furniture::ChatServer& server, const std::string& text) {
  server.with_world([&](furniture::World& world) {
    post_message(world, world.channels.at(furniture::RECIPES), *world.person_by_name("ben"),
                 json::object({{"content", text}}));
  });
}

// The newest message of the channel, as JSON.
std::string newest(furniture::ChatServer& server) {
  std::string text;
  server.with_world(
      [&](furniture::World& world) { text = to_text(world.channels.at(furniture::RECIPES).messages.back()); });
  return text;
}

void spend_a_day(const char* language) {
  BlindUser ana(language);
  furniture::ChatServer& server = ana.server();
  server.with_world([](furniture::World& world) {
    furniture::Person &ana = *world.person_by_name("ana"), &dan = *world.person_by_name("dan");
    ana.relationships[dan.id] = furniture::RelationshipType::Incoming;
    dan.relationships[ana.id] = furniture::RelationshipType::Outgoing;
  });
  for (int i = 1; i <= 12; ++i) post(server, fmt::format("step {}", i));

  // Signing in.
  ana.go_to(translate("Server"));
  ana.type(server.address());
  ana.go_to(translate("Email or username"));
  ana.type("ana");
  ana.go_to(translate("Password"));
  ana.type("ana");
  ana.press(Key::Enter);
  REQUIRE(ana.until([&] { return ana.local_focus().contains("#general"); }));

  // A server, a channel, the last ten messages, and a new one.
  ana.choose("Kitchen Table");
  ana.choose("recipes");
  ana.go_to("ben, step 12");
  for (int i = 11; i > 2; --i) {
    ana.press(Key::ArrowUp);
    ana.expect(fmt::format("ben, step {}", i));
  }
  post(server, "dinner is ready");
  CHECK(ana.hears("ben, dinner is ready"));

  // An answer, which is edited, and a reaction.
  ana.go_to("ben, dinner is ready", Key::ArrowDown);
  ana.press(Key::Enter);
  ana.choose(translate("Reply"), Key::ArrowDown);
  ana.type("coming");
  ana.press(Key::Enter);
  CHECK(ana.until([&] { return newest(server).contains("coming"); }));
  const std::string composer = ana.local_focus();
  REQUIRE(ana.until([&] {  // once the client also knows that it was sent
    ana.press(Key::ArrowUp);
    return ana.local_focus() != composer;
  }));
  ana.type(" soon");
  ana.press(Key::Enter);
  CHECK(ana.until([&] { return newest(server).contains("coming soon"); }));
  ana.go_to("ana, ");
  ana.press(Key::Enter);
  ana.choose("👍", Key::ArrowDown);
  CHECK(ana.until([&] { return newest(server).contains("👍"); }));

  // Who wrote a message.
  ana.go_to("ben, step 1,", Key::ArrowUp);  // the first message of a group shows its author
  ana.press(Key::Tab);
  ana.choose("ben", Key::Tab);
  ana.go_to("ben", Key::Tab);
  ana.press(Key::Escape);

  ana.choose(translate("Direct Messages"));
  ana.choose(translate("Friends"));
  ana.choose(translate("Pending"));
  ana.choose(translate("Accept"));

  ana.choose("Kitchen Table");
  ana.choose("Lounge");
  ana.press(Key::M, {.ctrl = true, .shift = true});
  CHECK(ana.hears(translate("Microphone muted")));
  ana.go_to(translate("Mute My Microphone"));

  ana.press(Key::Comma, {.ctrl = true});
  ana.choose(translate("Appearance"));
  ana.go_to(translate("Dark"));
  ana.choose(translate("Light"), Key::ArrowUp);
  ana.choose(translate("Log Out"));
  ana.choose(translate("Log Out"));
  ana.go_to(translate("Password"));
}

}

TEST_CASE("a blind user gets through a day by keyboard, in English and in German") {
  spend_a_day("en-US");
  spend_a_day("de");
}
