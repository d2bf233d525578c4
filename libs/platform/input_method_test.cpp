#include <cstdlib>
#include <future>
#include <map>

#include <doctest/doctest.h>

#include "platform/bus.h"
#include "platform/capture/testing/daemon.h"
#include "platform/input_method.h"

namespace {

using namespace input_method;
using namespace std::chrono_literals;

constexpr char CONTEXT[] = "org.freedesktop.IBus.InputContext";
constexpr uint32_t LETTER = 'g', SPACE = ' ', ENTER = 0xFF0D;

sdbus::Variant ibus_text(const std::string& text) {
  using Attributes = std::map<std::string, sdbus::Variant>;
  // The last two numbers are the range in characters, 0 up to but not including 1, which is all of
  // "ㅎ".
  const sdbus::Variant ground(
      sdbus::make_struct(std::string("IBusAttribute"), Attributes(), uint32_t(3), 0xFFFFFFu, uint32_t(0), uint32_t(1)));
  const sdbus::Variant looks(sdbus::make_struct(std::string("IBusAttrList"), Attributes(), std::vector{ground}));
  return sdbus::Variant(sdbus::make_struct(std::string("IBusText"), Attributes(), text, looks));
}

// IBus with a method that composes one letter. Space ends the composition and is handed back. Enter ends it as in
// fcitx, where the text follows the answer.
class Ibus {
 public:
  // The bus name is requested when connection_ is initialized, before the objects exist. Calls are
  // only handled once the event loop runs, so it starts last, when both objects are published.
  Ibus() {
    bus::Interface portal(*portal_, "org.freedesktop.IBus.Portal");
    portal.method("CreateInputContext", [](const std::string&) { return sdbus::ObjectPath("/context"); });
    portal.publish();
    bus::Interface context(*context_, CONTEXT);
    context.method("ProcessKeyEvent",
                   [this](sdbus::Result<bool>&& answer, uint32_t keysym, uint32_t code, uint32_t modifiers) {
                     // The cursor stands at 1, behind the only character; true makes the text
                     // visible.
                     if (keysym == LETTER) emit("UpdatePreeditText", ibus_text("ㅎ"), uint32_t(1), true);
                     if (keysym == SPACE) {
                       emit("CommitText", ibus_text("ㅎ"));
                       emit("ForwardKeyEvent", keysym, code, modifiers);
                     }
                     // D-Bus keeps the order of one sender's messages, so for Space the client
                     // gets the text, then the key, then the answer.
                     answer.returnResults(keysym == LETTER || keysym == SPACE);
                     // Here the answer, false, is sent first and the text after it. The test still
                     // expects "written:ㅎ" before "left", so the client has to hold the answer
                     // back.
                     if (keysym == ENTER) emit("CommitText", ibus_text("ㅎ"));
                   });
    for (const char* name : {"FocusIn", "FocusOut"}) context.method(name, [] {});
    context.method("SetCapabilities", [](uint32_t) {});
    context.signal<sdbus::Variant, uint32_t, bool>("UpdatePreeditText");
    context.signal<sdbus::Variant>("CommitText");
    context.signal<uint32_t, uint32_t, uint32_t>("ForwardKeyEvent");
    context.publish();
    connection_->enterEventLoopAsync();
  }
  // The handlers use context_, so their thread must stop before the members are destroyed.
  ~Ibus() { connection_->leaveEventLoop(); }

 private:
  // The D-Bus signature follows from the C++ types of the values. A plain 1 would be sent as a
  // signed int, which doesn't match the declared signal; hence uint32_t(1) above.
  template <class... Values> void emit(const char* signal, const Values&... values) {
    context_->emitSignal(signal).onInterface(CONTEXT).withArguments(values...);
  }

  // Must stay the first member: the objects below are created on it and destroyed before it.
  std::unique_ptr<sdbus::IConnection> connection_ =
      sdbus::createSessionBusConnection(bus::Name("org.freedesktop.portal.IBus"));
  std::unique_ptr<sdbus::IObject> portal_ =
                                      sdbus::createObject(*connection_, sdbus::ObjectPath("/org/freedesktop/IBus")),
                                  context_ = sdbus::createObject(*connection_, sdbus::ObjectPath("/context"));
};

// Each piece ends with a space, so that "left " can mark the end of what a test waits for. Of a
// composition, the number shown is chosen_end, not the cursor.
std::string written_down(const std::vector<Event>& events) {
  std::string all;
  for (const Event& event : events) {
    if (const auto* answer = std::get_if<Answer>(&event)) all += answer->is_taken ? "taken " : "left ";
    if (const auto* composed = std::get_if<Composed>(&event))
      all += fmt::format("composed:{}/{} ", composed->text, composed->chosen_end);
    if (const auto* written = std::get_if<Written>(&event)) all += "written:" + written->text + " ";
    if (const auto* key = std::get_if<Key>(&event)) all += fmt::format("key:{} ", key->keysym);
  }
  return all;
}

TEST_CASE("input method: it composes, settles the word, and hands the key back before the answer") {
  capture::testing::Daemon daemon("dbus-daemon --session --nofork --print-address");
  const std::string address = daemon.read_line();
  setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
  setenv("XMODIFIERS", "@im=fcitx", 1);
  CHECK(spoken_to() == Daemon::Fcitx);  // which isn't there yet
  std::optional<Ibus> ibus(std::in_place);
  Client client([] {});
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  // Tries for at least ten seconds (2000 times 5 ms), then gives up silently, so a check has to
  // follow.
  const auto eventually = [](auto condition) {
    for (int i = 0; i < 2000 && !condition(); ++i) std::this_thread::sleep_for(5ms);
  };
  bool is_offered = false;
  // The client may not have reached the method yet. A refused key brings no Answer, so these
  // attempts leave nothing in the events.
  eventually([&] { return is_offered = client.offer({.keysym = LETTER}); });
  REQUIRE(is_offered);
  client.offer({.keysym = SPACE});
  client.offer({.keysym = 'x'});
  std::string heard;
  // The events may arrive over several polls, hence the +=. Of the three keys only x is left, and
  // it is the last.
  eventually([&] { return (heard += written_down(client.take_events())).ends_with("left "); });
  CHECK(heard == "composed:ㅎ/1 taken written:ㅎ key:32 taken left ");

  heard.clear();
  client.offer({.keysym = LETTER});
  client.offer({.keysym = ENTER});
  eventually([&] { return (heard += written_down(client.take_events())).ends_with("left "); });
  CHECK(heard == "composed:ㅎ/1 taken written:ㅎ left ");

  heard.clear();
  // If the client still accepts a key now, it owes an answer although nobody replies, and that
  // answer must be "left", or the key would be lost. If it refuses the key, there is nothing to
  // wait for.
  ibus.reset();  // keys still write
  if (client.offer({.keysym = LETTER})) {
    eventually([&] { return (heard += written_down(client.take_events())).ends_with("left "); });
    CHECK(heard.ends_with("left "));
  }

  setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
  ibus.emplace();  // restarted, without any input to the window
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
  is_offered = false;
  eventually([&] { return is_offered = client.offer({.keysym = LETTER}); });
  CHECK(is_offered);
}

}
