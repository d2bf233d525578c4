/*
 * Tests the page of a voice channel on a staged server where ana is the user and others take seats
 * with flags for camera, stream or silence. Most tests seat people, let ana enter, put pictures
 * into the made cameras or streams, and then look for texts, names or tiles on her screen. Two
 * need no screen and check a layout or a label by tables. Changes made straight to state or server
 * are seen after the next settling or drawing, so the order of steps matters.
 */
#include <doctest/doctest.h>

#include "app/messages/chat_sight.h"
#include "app/messages/message_actions.h"
#include "local/prefs/notifications.h"
#include "local/prefs/voice.h"
#include "main/frame_steps.h"
#include "store/read_states.h"
#include "testing/clicks.h"
#include "testing/made_clock.h"
#include "ui/call/call_controls.h"
#include "ui/call/call_pieces.h"
#include "ui/call/call_view.h"
#include "ui/call/staged_call_test.h"
#include "ui/call/tiles/full_screen.h"
#include "ui/call/tiles/stream_bar.h"
#include "ui/call/tiles/video_grid.h"
#include "ui/voice_menu/voice_menu.h"

namespace ui::call {

using discord::testing::LOUNGE;

// Covers what can limit a tile. Five in 1224 x 600 fill the width: 3 x 400 and two gaps of 12.
// Four in a height of 118 are limited by it, as 118 x 16 / 9 is 209.8. A single one stops at 880
// although there is room for more, and the last two areas are too small for their tiles, so the
// grid scrolls.
TEST_CASE("call view: the grid takes the columns that give the widest tiles") {
  const struct {
    Vec2 area;
    size_t tiles, columns;
    float width;
    bool scrolls = false;
  } CASES[] = {{{2000, 1200}, 1, 1, 880},   {{1224, 600}, 5, 3, 400},       {{412, 1000}, 3, 1, 412},
               {{1000, 118}, 4, 4, 209.8f}, {{430, 300}, 12, 2, 200, true}, {{1000, 90}, 3, 5, 160, true}};
  for (const auto& expected : CASES) {
    CAPTURE(expected.area.x);
    const GridLayout grid = lay_out_grid(expected.area, expected.tiles);
    CHECK(grid.columns == expected.columns);
    CHECK(grid.tile.x == doctest::Approx(expected.width).epsilon(0.001));
    CHECK(grid.scrolls == expected.scrolls);
  }
}

// Measured values stray a little, so 718 at 59.4 is named 720p 60FPS, and 740 at 32 is 720p 30FPS.
// A height of 900 is near no usual one and keeps its number, and a rate of 0 is left out. Either
// the 60 FPS or the 900 lines are enough to need Nitro.
TEST_CASE("call view: a stream's quality is named by the usual value next to what was measured") {
  const struct {
    uint32_t height;
    float rate;
    const char* text;
    bool needs_nitro;
  } CASES[] = {{718, 59.4f, "720p 60FPS", true},
               {740, 32, "720p 30FPS", false},
               {900, 20, "900p 20FPS", true},
               {480, 0, "480p", false}};
  for (const auto& expected : CASES) {
    CHECK(stream_quality(expected.height, expected.rate).text == expected.text);
    CHECK(stream_quality(expected.height, expected.rate).needs_nitro == expected.needs_nitro);
  }
}

TEST_CASE_FIXTURE(StagedCall, "call view: from outside, a voice channel tells who is there and lets one join") {
  show();
  CHECK(ana.shows("No one is in voice right now."));
  seat("ben");
  CHECK(ana.shows("1 person is in voice"));
  seat("cleo");
  CHECK(ana.shows("2 people are in voice"));
  picture("join");

  // Only single frames are run here, without settling the server, so the call is caught before it
  // connects. The camera's name in the last check depends on that.
  ana.screen.click("Join Voice", [&](Context& ctx) { client::run_frame(ana.app, ctx); });
  ana.frame();
  CHECK(voice_call::is_in(ana.app, LOUNGE));
  CHECK(ana.screen.find("Turn On Camera (once you're connected)"));
}

// Goes through the whole path, from the sidebar's menu to a message that reaches the server, and
// checks that no call came of it. After closing, the header's button offers to show the chat, so
// the page itself stays open.
TEST_CASE_FIXTURE(StagedCall, "call view: the channel's menu opens its chat without joining") {
  ana.right_click(store::channel(ana.app.store(), LOUNGE)->name);
  ana.click("Open Chat");
  ana.type("anyone around?");
  ana.key(Key::Enter);
  CHECK(server.channel(LOUNGE).messages.size() == 1);
  CHECK(ana.shows("anyone around?"));
  CHECK(!voice_call::current(ana.app));
  picture("chat");
  ana.click("Close Chat");
  CHECK(!ana.shows("anyone around?"));
  CHECK(ana.screen.find("Show Chat"));
}

TEST_CASE_FIXTURE(StagedCall, "call view: messages stay unread while the chat is closed, and a jump to one opens it") {
  open_chat(ana.app, LOUNGE);
  ana.click("Close Chat");
  // Sent by ben through the server, since a message of ana's own would not count as unread to her.
  const auto sent = server.ask("ben", "POST", fmt::format("/channels/{}/messages", LOUNGE.value),
                               json::object({{"content", "psst"}}));
  server.settle();
  CHECK(store::channel_unread(ana.app.store(), LOUNGE));
  // The channel's page is still open at this point; what keeps the message unread is that its chat
  // is not in sight.
  CHECK(!app::chat_in_sight(ana.app));

  app::go_to_channel(ana.app, LOUNGE, discord::testing::id_of(sent.body["id"]));
  CHECK(ana.shows("psst"));
  CHECK(app::chat_in_sight(ana.app) == LOUNGE);
}

TEST_CASE_FIXTURE(StagedCall, "call view: mentioning a participant opens the chat") {
  seat("ben");
  enter();
  voice_menu::open_participant(ana.app, id("ben"), LOUNGE, tile("ben").center());
  ana.click("Mention");
  // The header's button has this name only while the chat is open.
  CHECK(ana.screen.find("Hide Chat"));
}

TEST_CASE_FIXTURE(StagedCall, "call view: the bar mutes and disconnects") {
  enter();
  picture("alone");
  CHECK(ana.shows("Invite to Voice"));
  // Looks the button up anew on each call and by its id, because the names change with the state.
  // Saved rectangles could be out of date after a click.
  const auto bar = [&](const char* button) { return *ana.screen.find(Id::of("call_bar", button)); };
  click_at(bar("mute").rect.center());
  CHECK(ana.app.state<prefs::SelfVoice>().self_mute);
  CHECK((bar("mute").label == "Mute" && bar("mute").value == "on"));
  click_at(bar("leave").rect.center());
  CHECK(!voice_call::current(ana.app));
  CHECK(ana.shows("Join Voice"));
}

TEST_CASE_FIXTURE(StagedCall, "call view: mute and disconnect stay within a bar of any width") {
  enter();
  watch("ben");
  // Each width takes another way through the layout, with 158 kept for the stream's buttons. 265
  // is too narrow for them, 437 has them beside the compact middle, 520 moves the full middle
  // aside, and 900 centres it.
  for (const float width : {265.f, 437.f, 520.f, 900.f}) {
    CAPTURE(width);
    const Rect bar = Rect::from_size({100, 100}, {width, 88});
    // Starts at 100, 100 instead of zero, so that a position wrongly counted from the window's
    // corner would fall outside the bar.
    ana.draw_only = [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) { draw_call_controls(ana.app, ui, palette::current(), bar, true); });
    };
    server.settle();
    const Rect leave = ana.screen.find("Stop Watching")->rect;
    CHECK(bar.contains(leave.united(ana.screen.find("Mute")->rect)));
    // At 265 there are no view buttons to find. Wider bars have to keep them clear of the leave
    // button, and the grid button is the leftmost of them.
    if (width > 265) CHECK(ana.screen.find("Grid View")->rect.min.x >= leave.max.x);
  }
}

TEST_CASE_FIXTURE(StagedCall, "call view: people without video can be hidden, and shown again") {
  seat("ben");
  enter();
  ana.app.state<prefs::VoicePrefs>().show_non_video = false;
  // Two, because ana herself counts as well as ben.
  CHECK(ana.shows("2 non-video participants hidden"));
  cameras->pictures[id("ben").value] = ramp_picture(64, 36, 90);
  CHECK(tile("ben").positive());
  CHECK(!tile("ana").positive());
  // Without any video left, both would be hidden again, so ana's tile in the end can only come
  // from the click.
  cameras->pictures.clear();
  ana.click("Show Everyone");
  CHECK(tile("ana").positive());
}

// The stream that watch adds has no picture yet. ben's tile has to show all the same, while ana,
// who has no video, stays hidden.
TEST_CASE_FIXTURE(StagedCall, "call view: in the grid a watched stream has its tile before the first picture") {
  seat("ben", json::object({{"self_stream", true}}));
  enter();
  ana.app.state<prefs::VoicePrefs>().show_non_video = false;
  watch("ben");
  streams().grid_while_watching = true;
  CHECK(tile("ben").positive());
  CHECK(!tile("ana").positive());
}

TEST_CASE("call view: whose camera has stood still for some seconds is told to be cut off") {
  // Not a fixture, because the made clock has to exist before the call is staged, and a fixture
  // would be built first. As locals they are also destroyed in the opposite order.
  testing::MadeClock clock;
  StagedCall call;
  call.seat("ben", json::object({{"self_video", true}}));
  call.cameras->pictures[call.id("ben").value] = ramp_picture(640, 360, 140);
  call.enter();
  // Passes the time second by second with a frame after each, as the app notices a standing
  // picture only while it draws. The seconds of successive calls add up: 3 and then 2 make 5
  // without a new picture.
  const auto shows_it_after = [&](int seconds) {
    for (int i = 0; i < seconds; ++i) {
      clock.pass(std::chrono::seconds(1));
      call.ana.frame();
    }
    return call.ana.screen.painted("Connection interrupted");
  };
  CHECK(!shows_it_after(3));
  CHECK(shows_it_after(2));
  call.picture("frozen");
  // A new number is what makes a picture count as new; its pixels may stay the same.
  ++call.cameras->pictures[call.id("ben").value].number;
  CHECK(!shows_it_after(1));

  CHECK(shows_it_after(5));
  call.seat("ben", json::object({{"self_video", false}}));
  // Checked after each second, so that a notice which appears late and goes again would be caught
  // too.
  for (int seconds = 0; seconds < 10; ++seconds) CHECK(!shows_it_after(1));
}

TEST_CASE_FIXTURE(StagedCall, "call view: whose video is too large to be shown has their avatar, and it says why") {
  seat("ben", json::object({{"self_video", true}}));
  // An empty picture stands for one that was refused for its size: the entry is there, but has
  // nothing to draw.
  cameras->pictures[id("ben").value] = {};
  enter();
  CHECK(ana.shows("Video too large to show"));
  picture("refused");
}

TEST_CASE_FIXTURE(StagedCall, "call view: the page of a channel from which one was moved tells where one is now") {
  enter();
  voice_call::VoiceCall& call = *voice_call::current(ana.app);
  // The call now belongs to general and remembers the lounge as the channel it was moved from. The
  // page that is shown stays that of the lounge, so it has to draw the join screen with the
  // notice.
  call.moved_from = std::exchange(call.channel, discord::testing::GENERAL);
  CHECK(ana.shows("You were moved to general."));
  picture("moved");
}

TEST_CASE_FIXTURE(StagedCall, "call view: a camera goes into the spotlight and to full screen, until it ends") {
  seat("ben", json::object({{"self_video", true}}));
  seat("cleo", json::object({{"self_mute", true}}));
  seat("dan", json::object({{"self_stream", true}}));
  seat("eve", json::object({{"self_deaf", true}}));
  cameras->pictures[id("ben").value] = ramp_picture(640, 360, 140);
  enter();
  voice_call::current(ana.app)->speaking = {id("ana"), id("ben")};
  picture("grid");

  click_at(tile("ben").center());
  REQUIRE(ana.screen.find("Video in the spotlight"));
  picture("spotlight");
  // The second argument makes it a double click; a single one on the grid's tile has only put the
  // video into the spotlight.
  click_at(ana.screen.find("Video in the spotlight")->rect.center(), 2);
  CHECK(ana.shows("Esc to exit full screen"));
  ana.key(Key::Escape);
  CHECK(!is_full_screen(ana.app));

  ana.click("Full Screen");
  CHECK(is_full_screen(ana.app));
  // The camera's end has to undo both states at once, or full screen would stay open with nothing
  // to show.
  cameras->pictures.clear();
  server.settle();
  CHECK(!is_full_screen(ana.app));
  CHECK(!ana.screen.find("Video in the spotlight"));
}

TEST_CASE_FIXTURE(StagedCall, "call view: a tile that is scrolled away uploads nothing") {
  for (const char* name : {"ben", "cleo", "dan", "eve"}) seat(name);
  enter();
  ana.draw_only = [&](Context& ctx) {
    // An area of 220 x 200 has room for the first rows of the five tiles only. ben's is in view
    // and eve's lies below it, and each gets a picture, so the difference in their textures comes
    // from the place alone.
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { draw_video_grid(ana.app, ui, palette::current(), {{}, {220, 200}}, LOUNGE); });
  };
  for (const char* name : {"ben", "eve"}) cameras->pictures[id(name).value] = ramp_picture(64, 36, 0);
  server.settle();
  auto& looks = ana.app.state<camera::RemoteCameras>().looks;
  CHECK(looks[id("ben")].texture.texture);
  CHECK(!looks[id("eve")].texture.texture);
}

TEST_CASE_FIXTURE(StagedCall, "call view: watched streams are shown one at a time, and stopped together") {
  for (const char* name : {"ben", "cleo"}) seat(name, json::object({{"self_stream", true}}));
  enter();
  StillStream& first = watch("ben");
  CHECK(ana.shows("Waiting for the first frame…"));
  first.picture = watch("cleo").picture = ramp_picture(640, 360, 60);
  // Five viewers, one more than are shown singly, so that the last appears as +1.
  streams().watched[0].viewers = {id("ana"), id("cleo"), id("dan"), id("eve"), id("finn")};
  server.settle();
  ana.screen.move(ana.screen.find("Watched stream")->rect.center());
  for (const char* text : {"720p 30FPS", "+1", "1278 x 718", "2.5 Mbps"}) CHECK(ana.shows(text));
  picture("stream");

  click_at(tile("cleo").center());
  CHECK(streams().focused_stream == id("cleo"));
  ana.click("Stream Volume");
  CHECK(ana.shows("100%"));
  ana.key(Key::Escape);
  ana.click("Full Screen");
  CHECK(streams().watched[1].full_screen);
  ana.key(Key::Escape);
  CHECK(!is_full_screen(ana.app));
  // A single click on the large stream must not open full screen, whereas Enter on the focused
  // video does, as the steps below show.
  click_at(ana.screen.find("Watched stream")->rect.center());
  CHECK(!is_full_screen(ana.app));
  ana.screen.ctx().request_focus(Id::of("watch_video", id("cleo")));
  server.settle();
  ana.key(Key::Enter);
  CHECK(is_full_screen(ana.app));
  voice_menu::open_stream(ana.app, id("cleo"), {700, 300});
  testing::click_last(ana, "Exit Full Screen");
  CHECK(!is_full_screen(ana.app));
  // Grid view only takes away the large picture. Both streams are still watched, which is why the
  // leave button still offers to stop.
  ana.click("Grid View");
  CHECK(!ana.screen.find("Watched stream"));
  ana.click("Stop Watching");
  CHECK(streams().watched.empty());
  // Stopping ends both streams but not the call, though the same button would disconnect next.
  CHECK(voice_call::current(ana.app));
}

TEST_CASE_FIXTURE(StagedCall, "call view: pointing at a streamer in the sidebar offers to watch") {
  seat("ben", json::object({{"self_stream", true}}));
  enter();
  // Settles before the time passes, so that the pointer is noticed at its new place, and again
  // after it, so that what the wait brings is drawn.
  const auto point_at = [&](Vec2 at, double seconds) {
    ana.screen.move(at);
    server.settle();
    ana.screen.advance(seconds);
    server.settle();
  };
  const Vec2 row = ana.screen.find(Id::of("voice_member", LOUNGE, id("ben")))->rect.center();
  point_at(row, 5);
  CHECK(ana.shows("Streaming Now"));
  picture("preview-card");
  point_at({1200, 700}, 1);
  CHECK(!ana.screen.find("Watch Stream"));

  // The way from the row to the card's own button must not close the card, or nobody could reach
  // it; pointing elsewhere, as above, does.
  point_at(row, 5);
  const Vec2 button = ana.screen.find("Watch Stream")->rect.center();
  point_at(button, 5);
  CHECK(ana.shows("Streaming Now"));

  point_at(row, 5);
  // The right button opens the user's menu, and the card has to go although the pointer still
  // rests on the row.
  ana.screen.press(toolkit::PointerButton::Secondary);
  ana.frame();
  ana.screen.release(toolkit::PointerButton::Secondary);
  server.settle();
  CHECK(ana.shows("User Volume"));
  CHECK_FALSE(ana.shows("Streaming Now"));
}

}
