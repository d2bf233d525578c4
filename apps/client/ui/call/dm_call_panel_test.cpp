/*
 * Runs the client as Ana against a test server and checks what a call in her conversation with Ben
 * puts on screen and where the keyboard goes. The fixture makes the conversation; the cases then
 * change the server's world by seating, ringing or failing requests, and look at the client
 * afterwards. The card in the middle and the panel share one set of rules for Tab, so both are
 * covered here.
 */
#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/wishes/settings.h"
#include "calls/ringing.h"
#include "ui/call/dm_call_panel.h"
#include "ui/call/staged_call_test.h"

namespace ui::call {
namespace {

// Doctest builds the fixture anew for each case, so no call or focus carries over from one to the
// next.
struct Conversation : StagedCall {
  Conversation() {
    const auto made =
        server.ask("ana", "POST", "/users/@me/channels", json::object({{"recipients", json::list({id("ben")})}}));
    channel = discord::testing::id_of(made.body["id"]);
    server.settle();
  }

  void ring(std::string_view name) {
    discord::testing::set_ringing(server.world, server.channel(channel), {id(name)}, true);
    server.settle();
  }
};

}

TEST_CASE_FIXTURE(Conversation, "call in a conversation: the card rings elsewhere, the panel there") {
  seat("ben");
  ring("ana");
  CHECK(ana.screen.find(Id::of("incoming_call", "Join Call")));
  picture("incoming");
  ana.key(toolkit::Key::Tab);
  // On the card Decline is the left button, so the first Tab lands there; in the panel the left
  // one is Join Call.
  CHECK(ana.screen.ctx().has_focus(Id::of("incoming_call", "Decline")));
  show();
  CHECK(!ana.screen.find(Id::of("incoming_call", "Join Call")));
  CHECK(ana.shows("Incoming Call…"));
  CHECK(ana.screen.find("ben, Incoming Call…"));  // for screen readers
  picture("dm-rung");
  // The settings take the conversation out of sight, which brings the card back although the call
  // hasn't changed.
  app::wishes::OpenUserSettings{}(ana.app);
  server.settle();
  CHECK(ana.screen.find(Id::of("incoming_call", "Join Call")));
  app::wishes::CloseSettings{}(ana.app);
  server.settle();
  CHECK(!ana.screen.find(Id::of("incoming_call", "Join Call")));

  // Ben is still in the voice channel, so the panel stays and offers only Join Call. It goes once
  // he leaves too.
  ana.click("Decline");
  CHECK(!ana.shows("Decline"));
  CHECK(ana.shows("Join Call"));
  discord::testing::leave_voice(server.world, id("ben"));
  CHECK(!ana.shows("Join Call"));
}

TEST_CASE_FIXTURE(Conversation, "call in a conversation: while it rings, Tab leads there from anywhere and back") {
  using toolkit::Key;
  const Id message_box = app::message_box(ana.app, channel);
  const auto reaches = [&](Id id) { return ana.screen.ctx().has_focus(id); };
  show();
  ana.type("One moment");
  seat("ben");
  ring("ana");
  ana.key(Key::Tab);
  CHECK(reaches(JOIN_BUTTON));
  // Backwards from the first button leads to where the keyboard was before the detour.
  ana.key(Key::Tab, {.shift = true});
  CHECK(reaches(message_box));
  ana.key(Key::Tab);
  ana.key(Key::Tab);
  CHECK(reaches(DECLINE_BUTTON));
  // The first Tab leaves Decline for the message box. The other two move on as usual, because the
  // detour in this direction is done.
  for (int i = 0; i < 3; ++i) ana.key(Key::Tab);
  CHECK_FALSE(reaches(JOIN_BUTTON));
  // A change of direction starts the detour again, and backwards it enters at the last button.
  ana.key(Key::Tab, {.shift = true});
  CHECK(reaches(DECLINE_BUTTON));
  ana.screen.ctx().request_focus(message_box);
  // Typing also ends the walk, so the next Tab leads to the buttons once more.
  ana.type("!");
  ana.key(Key::Tab);
  CHECK(reaches(JOIN_BUTTON));
}

TEST_CASE_FIXTURE(Conversation, "call in a conversation: the panel follows from ringing to talking to video") {
  seat("ana");
  enter();
  ring("ben");
  CHECK(ana.shows("Calling…"));
  CHECK(ana.screen.find("Show Call"));
  picture("dm-calling");
  seat("ben");
  CHECK(!ana.shows("Calling…"));
  // Without a video the panel shows avatars, so Ben has no tile yet.
  CHECK(!tile("ben").positive());

  seat("ben", json::object({{"self_video", true}}));
  cameras->pictures[id("ben").value] = ramp_picture(64, 36, 90);
  click_at(tile("ben").center());
  CHECK(ana.screen.find("Video in the spotlight"));
  picture("dm-spotlight");
  ana.click("Grid View");

  seat("ben", json::object({{"self_stream", true}}));
  CHECK(tile("ben").positive());
  picture("dm-video");
  watch("ben").picture = ramp_picture(640, 360, 60);
  CHECK(ana.shows("720p 30FPS"));
  picture("dm-stream");
}

TEST_CASE_FIXTURE(Conversation, "call in a conversation: the header's button asks whether the other can be rung") {
  show();
  const std::string path = fmt::format("/channels/{}/call", channel.value);
  // The server refuses the question. The client must have asked it, and must not start a call
  // after the refusal.
  server.fault(path, {.status = 403, .code = 50013});
  ana.click("Start Voice Call");
  CHECK(!server.seen(path).empty());
  CHECK(!voice_call::current(ana.app));
}

TEST_CASE_FIXTURE(Conversation, "call in a conversation: a call shows from the click on, and can be stopped at once") {
  show();
  // The request gets no answer, so what shows next can't depend on one.
  server.fault(fmt::format("/channels/{}/call", channel.value), {.kind = discord::testing::Fault::Stall});
  ana.click("Start Voice Call");
  CHECK(ana.shows("RTC Connecting…"));
  picture("dm-asking");
  click_at(ana.screen.find(Id::of("call_bar", "leave"))->rect.center());
  CHECK(!ana.shows("Connecting…"));
}

}
