#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/new_threads.h"
#include "app/navigation.h"
#include "app/settings/plugins.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/widgets/names.h"

namespace ui::chat {
namespace {

using namespace discord::testing;

struct Writer {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};

  Writer() {
    server.settle();
    new_thread::open(ana.app, GENERAL);
    server.settle();
    ana.type("About rye");
  }
  size_t times_said() {
    size_t times = 0;
    for (const auto& [id, channel] : server.world.channels)
      for (const json::Value& message : channel.messages)
        times += id != GENERAL && message["content"].text() == "About rye";
    return times;
  }
};

}

TEST_CASE_FIXTURE(Writer, "new thread: Escape closes what lies above the form, and only then the form") {
  ana.key(Key::K, {.ctrl = true, .command = true});
  ana.key(Key::Escape);
  CHECK_FALSE(quick_switcher::is_open(ana.app));
  CHECK(ana.shows("About rye"));
  ana.key(Key::Escape);
  CHECK_FALSE(new_thread::is_open(ana.app));
}

TEST_CASE_FIXTURE(Writer,
                  "new thread: closed by Escape or refused, it keeps its words, and a private one stays private") {
  ana.click("Private Thread");
  ana.app.ctx().request_focus(app::thread_message(ana.app, GENERAL));
  SUBCASE("closed") {}
  SUBCASE("refused") {
    server.fault("/channels/111/threads", {.status = 403, .times = 1});
    ana.key(Key::Enter);
  }
  ana.key(Key::Escape);
  REQUIRE_FALSE(new_thread::is_open(ana.app));
  new_thread::open(ana.app, GENERAL);
  server.settle();
  ana.key(Key::Enter);
  CHECK(times_said() == 1);
  CHECK(store::channel(ana.app.store(), *app::place(ana.app).channel)->type == ChannelType::PrivateThread);
}

TEST_CASE_FIXTURE(Writer, "new thread: what has closed gives the keyboard back to the message box, not to the form") {
  ana.app.ctx().request_focus(app::message_box(ana.app, GENERAL));
  server.settle();
  ana.key(Key::K, {.ctrl = true, .command = true});
  ana.key(Key::Escape);
  ana.type("Hello");
  CHECK(app::draft(ana.app, GENERAL).text == "Hello");
}

TEST_CASE_FIXTURE(Writer, "new thread: the form takes the place of a search's results") {
  ana.key(Key::F, {.ctrl = true, .command = true});
  ana.type("loaf");
  ana.key(Key::Enter);
  REQUIRE(ana.shows("1 Result"));
  CHECK_FALSE(ana.shows("About rye"));
  new_thread::open(ana.app, GENERAL);
  CHECK(ana.shows("About rye"));
}

TEST_CASE_FIXTURE(Writer, "new thread: Streamer Mode hides no invite in the name that everybody sees") {
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  CHECK(app::name_of(ana.app, GENERAL, {.message = "discord.gg/rye is open"}) == "discord.gg/rye is open");
  prefs::set_applied(before);
}

TEST_CASE_FIXTURE(Writer, "new thread: names are completed, and Escape closes their list before the form") {
  ana.type(" for @Cle");
  CHECK(ana.shows("Members matching @Cle"));
  ana.key(Key::Escape);
  ana.screen.advance(1);  // until it has faded out
  CHECK_FALSE(ana.shows("Members matching @Cle"));
  ana.type(" @da");
  ana.key(Key::Tab);
  CHECK(ana.shows("@Dan Okafor"));
  CHECK(new_thread::is_open(ana.app));
  ana.key(Key::Enter);
  CHECK(server.world.channels.rbegin()->second.record["name"].text() == "About rye for @Cle @Dan Okafor");
}

TEST_CASE_FIXTURE(Writer, "new thread: an emoji is picked into the message, and one writes on behind it") {
  ana.click("Select emoji");
  ana.type("octopus");
  ana.key(Key::Enter);
  ana.type("!");
  CHECK(ana.shows("About rye🐙!"));
}

TEST_CASE_FIXTURE(Writer, "new thread: a first message that a plug-in blocks waits in the thread's message box") {
  static constexpr plindor::Plugin BLOCKS{
      .before_send = [](plindor::Plugin::Context, plindor::OutgoingMessage&) { return false; }};
  app::plugin_host(ana.app).entries.push_back({.plugin = &BLOCKS, .enabled = true});
  ana.key(Key::Enter);
  CHECK(times_said() == 0);
  REQUIRE(app::place(ana.app).channel != GENERAL);
  CHECK(app::draft(ana.app, *app::place(ana.app).channel).text == "About rye");
}

TEST_CASE_FIXTURE(Writer, "new thread: what is typed while it is made isn't sent with its first message") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall});
  ana.key(Key::Enter);
  ana.type("or wheat");
  server.release();
  server.settle();
  CHECK(times_said() == 1);
  const Snowflake thread = server.world.channels.rbegin()->first;
  CHECK(app::place(ana.app).channel == thread);
  ana.type("?");
  CHECK(app::draft(ana.app, thread).text == "or wheat?");
}

TEST_CASE_FIXTURE(Writer, "new thread: what is typed while a private one is made stays private, also after Escape") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall});
  ana.click("Private Thread");
  ana.app.ctx().request_focus(app::thread_message(ana.app, GENERAL));
  ana.key(Key::Enter);
  ana.type("Ben mustn't know");
  ana.key(Key::Escape);
  server.release();
  server.settle();
  new_thread::open(ana.app, GENERAL);
  server.settle();
  REQUIRE(ana.shows("Ben mustn't know"));
  CHECK(app::draft(ana.app, GENERAL).thread.is_private);
}

TEST_CASE_FIXTURE(Writer, "new thread: a private one that the last run couldn't make is taken up as private") {
  app::draft(ana.app, GENERAL).thread = {};
  app::draft(ana.app, GENERAL).put_away = {{.message = "Ben mustn't know", .is_private = true}};
  new_thread::open(ana.app, GENERAL);
  REQUIRE(ana.shows("Ben mustn't know"));
  CHECK(app::draft(ana.app, GENERAL).thread.is_private);
}

TEST_CASE_FIXTURE(Writer, "new thread: after a private one whose form was closed, the next is public again") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall});
  ana.click("Private Thread");
  ana.app.ctx().request_focus(app::thread_message(ana.app, GENERAL));
  ana.key(Key::Enter);
  ana.key(Key::Escape);
  new_thread::open(ana.app, GENERAL);
  server.settle();
  CHECK_FALSE(app::draft(ana.app, GENERAL).thread.is_private);
}

TEST_CASE_FIXTURE(Writer, "new thread: the first message keeps its lines, and the thread has its channel's kind") {
  change_channel(server.world, server.channel(GENERAL), json::object({{"type", int(ChannelType::Announcement)}}));
  toolkit::event::Paste paste;
  paste.text = "\neggs\nflour";
  ana.screen.event(paste);
  ana.key(Key::Enter);
  const auto& thread = server.world.channels.rbegin()->second;
  CHECK(thread.messages.back()["content"].text() == "About rye\neggs\nflour");
  CHECK(thread.record["name"].text() == "About rye");
  CHECK(thread.record["type"] == json::Value(int(ChannelType::AnnouncementThread)));
}

TEST_CASE_FIXTURE(Writer, "new thread: two that are made at once get each their own first message") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall, .times = 2});
  ana.key(Key::Enter);
  ana.key(Key::Escape);
  new_thread::open(ana.app, GENERAL);
  server.settle();
  ana.type("About oats");
  ana.key(Key::Enter);
  server.release();
  server.settle();
  for (const char* name : {"About rye", "About oats"}) {
    INFO(std::string(name));
    const auto thread = std::ranges::find(server.world.channels, name,
                                          [](const auto& channel) { return channel.second.record["name"].text(); });
    REQUIRE(thread != server.world.channels.end());
    REQUIRE(thread->second.messages.size() == 1);
    CHECK(thread->second.messages[0]["content"].text() == name);
  }
}

TEST_CASE_FIXTURE(Writer, "new thread: its first message leaves alone what the user answers there by then") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall});
  ana.key(Key::Enter);
  auto& thread = server.world.channels.rbegin()->second;
  const Snowflake said =
      id_of(post_message(server.world, thread, server.person("ben"), json::object({{"content", "Rye?"}}))["id"]);
  app::open_channel(ana.app, thread.id);
  server.settle();
  app::start_reply(ana.app, thread.id, said);
  server.release();
  server.settle();
  CHECK(times_said() == 1);
  CHECK_FALSE(thread.messages.back().has("message_reference"));
  CHECK(app::draft(ana.app, thread.id).reply.message == said);
}

TEST_CASE_FIXTURE(Writer, "new thread: a first message whose answer comes after a reload waits where it belongs") {
  bool is_refused = false;
  SUBCASE("in the thread") {}
  SUBCASE("in the form, if there is none") {
    is_refused = true;
  }
  server.weather = [](const Seen& request) {
    return request.path == "/channels/111/threads" ? Fate::LateRequest : Fate::Fine;
  };
  ana.key(Key::Enter);
  ana.key(Key::Escape);
  app::reload_account(ana.app);
  server.settle();
  if (is_refused) server.fault("/channels/111/threads", {.status = 403});
  server.release();
  server.settle();
  if (!is_refused) {
    const Snowflake thread = server.world.channels.rbegin()->first;
    CHECK(app::draft(ana.app, thread).text == "About rye");
  } else {
    new_thread::open(ana.app, GENERAL);
    server.settle();
    ana.type("?");
    CHECK(ana.shows("About rye?"));
  }
  CHECK(times_said() == 0);
  CHECK(app::draft(ana.app, GENERAL).put_away.empty());
}

TEST_CASE_FIXTURE(Writer, "new thread: its first message is sent, and who went elsewhere meanwhile stays there") {
  server.fault("/channels/111/threads", {.kind = Fault::Stall});
  ana.key(Key::Enter);
  app::open_home_page(ana.app, app::HomePage::Friends);
  server.release();
  server.settle();
  CHECK(times_said() == 1);
  CHECK_FALSE(app::place(ana.app).channel);
}

}
