#include "ui/composer/composer_test.h"

#include <doctest/doctest.h>
#include <unistd.h>

#include "app/account/session.h"
#include "app/mailbox.h"
#include "app/messages/chat_orders.h"
#include "app/messages/drafts.h"
#include "app/messages/message_actions.h"
#include "app/messages/send_message.h"
#include "app/requests.h"
#include "app/settings/plugins.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/commands/requests.h"
#include "backend/events/requests.h"
#include "base/files.h"
#include "base/json/reader.h"
#include "plindor/plugins/catalogue.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "store/users.h"
#include "text/format/local_time.h"
#include "ui/composer/composer.h"
#include "ui/composer/file_drop.h"
#include "ui/composer/uploads.h"
#include "ui/profile/popout_host.h"

namespace ui::composer {

TEST_CASE_FIXTURE(Fixture, "what one types goes to the message box, and Enter sends it") {
  type("ping");
  key(Key::Enter, {.shift = true});
  type("pong ");
  CHECK(text() == "ping\npong ");
  CHECK(client.has_sent<commands::SendTyping>());
  key(Key::Enter);
  CHECK(text().empty());
  CHECK(client.sent<commands::SendMessage>().message.content == "ping\npong");
  CHECK(store::history(client.app.store(), channel)->messages.back().pending);

  client.forget_sent();
  type("  ");
  key(Key::Enter);
  CHECK_FALSE(client.has_sent<commands::SendMessage>());
  CHECK_FALSE(client.has_sent<commands::SendTyping>());
}

TEST_CASE_FIXTURE(Fixture, "with SilentTyping, others don't see that the user is typing") {
  app::plugin_host(client.app).entries.push_back({.plugin = &plindor::plugins::SILENT_TYPING, .enabled = true});
  type("ping");
  CHECK_FALSE(client.has_sent<commands::SendTyping>());
}

TEST_CASE_FIXTURE(Fixture, "a dropped file is attached, but not while a dialog or the login screen hides the channel") {
  const auto drop = [&] {
    client.screen.drop_files({{.name = "menu.txt", .bytes = std::make_shared<const std::string>("soup")}});
    frames();
    return !take_uploads(client.app, channel).empty();
  };
  client.app.state<app::Session>().wanted = false;
  CHECK_FALSE(drop());
  client.app.state<app::Session>().wanted = true;
  type(std::string(4001, 'x'));
  key(Key::Enter);
  REQUIRE(shows("Your message is too long."));
  CHECK_FALSE(drop());
  click("Okay");
  CHECK(drop());
  click("Select emoji");  // a popout doesn't keep files from being dropped
  CHECK(drop());
}

TEST_CASE_FIXTURE(Fixture, "each channel keeps its own draft") {
  type("half a thought");
  open(Snowflake{13});
  CHECK(text().empty());
  type("other");
  key(Key::Z, {.ctrl = true, .command = true});
  CHECK(text().empty());
  open(Snowflake{12});
  CHECK(text() == "half a thought");
}

TEST_CASE_FIXTURE(Fixture, "Up in an empty box edits my last message, in a full one it moves the cursor") {
  app::send_message(client.app, channel, "also while it is on its way");
  const Snowflake last = store::history(client.app.store(), channel)->messages.back().id;
  type("x");
  key(Key::ArrowUp);
  const auto& editor = client.app.state<app::EditorInUse>();
  CHECK_FALSE(editor.message);
  key(Key::Delete);
  key(Key::ArrowUp);
  CHECK(editor.message == last);
}

TEST_CASE_FIXTURE(Fixture, "a message that is too long stays, and one reads why") {
  for (const auto& [typed, is_sent] :
       {std::pair(std::string(2001, 'a'), false), std::pair(std::string(2000, 'a'), true)}) {
    text() = typed;
    frames();
    key(Key::Enter);
    CHECK(client.has_sent<commands::SendMessage>() == is_sent);
    CHECK(shows("Your message is too long.") == !is_sent);
    CHECK(text().empty() == is_sent);
    if (!is_sent) click("Okay");
  }
}

TEST_CASE_FIXTURE(Fixture, "a reply shows its bar until it is sent or Escape ends it") {
  const auto& messages = store::history(client.app.store(), channel)->messages;
  const Snowflake other = std::ranges::find_if(messages, [&](const Message& message) {
                            return !store::is_me(client.app.store(), message.author.id);
                          })->id;
  app::start_reply(client.app, channel, other);
  frames(2);
  CHECK(shows("Replying to"));
  click("@ ON");
  CHECK(shows("@ OFF"));
  type("indeed");
  key(Key::Enter);
  const auto sent = client.sent<commands::SendMessage>().message;
  CHECK(sent.message_reference->message_id == other);
  CHECK(sent.allowed_mentions);
  CHECK_FALSE(shows("Replying to"));

  app::start_reply(client.app, channel, other);
  frames(2);
  key(Key::Escape);
  CHECK_FALSE(app::draft(client.app, channel).reply.message);
}

TEST_CASE_FIXTURE(Fixture, "a click elsewhere takes the keyboard away, typing gives it back") {
  type("xy");
  client.screen.ctx().data().set(app::message_box(client.app, channel), TextEditState{CursorRange{0, 2}});
  client.screen.move({300, 200});
  client.screen.press();
  frames();
  client.screen.release();
  frames(2);
  CHECK_FALSE(client.screen.ctx().has_focus(app::message_box(client.app, channel)));
  SUBCASE("by letters") {
    type("a");
    CHECK(text() == "xya");
  }
  SUBCASE("by a correction") {
    key(Key::Backspace);
    CHECK(text() == "x");
  }
  SUBCASE("by an input method, which goes on with the syllable") {
    client.screen.event(event::ImeEnabled{});
    for (const char* composed : {"ㅎ", "하"}) {
      client.screen.event(event::ImePreedit{composed});
      frames(2);
    }
    CHECK(text() == "xy하");
  }
}

TEST_CASE_FIXTURE(Fixture, "what one types beside an open profile stands in the field there, not in the channel's") {
  const auto& messages = store::history(client.app.store(), channel)->messages;
  client.screen.ctx().surrender_focus(app::message_box(client.app, channel));
  profile::toggle_user_popout(client.app, messages.front().author, {}, {300, 100});
  frames(4);
  REQUIRE(client.app.state<profile::UserPopout>().user);
  type("general");
  CHECK(text().empty());
  CHECK(profile::message_to(client.app, messages.front().author.id) == "general");
}

TEST_CASE_FIXTURE(Fixture, "files wait as cards, at most ten, and go with the next message") {
  for (int i = 0; i < 11; ++i)
    attach(client.app, channel, {{"notes.txt", std::make_shared<const std::string>("some words")}});
  frames(2);
  CHECK(shows("You can upload up to 10 files at once."));
  click("Remove attachment");
  key(Key::Enter);
  CHECK(client.sent<commands::SendMessage>().message.attachments.size() == 9);
  CHECK_FALSE(has_uploads(client.app, channel));
}

TEST_CASE_FIXTURE(Fixture, "Enter on a file's bin leads to the next bin, where another Enter sends nothing") {
  for (int i = 0; i < 3; ++i)
    attach(client.app, channel, {{"notes.txt", std::make_shared<const std::string>("some words")}});
  frames(2);
  for (int i = 0; i < 2; ++i) key(Key::Tab, {.shift = true});
  for (int i = 0; i < 2; ++i) key(Key::Enter);
  CHECK(waiting_uploads(client.app, channel).size() == 1);
  CHECK_FALSE(client.has_sent<commands::SendMessage>());
}

TEST_CASE_FIXTURE(Fixture, "of too many files at once the first ten are taken, which is told once") {
  const toolkit::FileInput file{.name = "notes.txt", .bytes = std::make_shared<const std::string>("some words")};
  attach(client.app, channel, std::vector(13, file));
  CHECK(waiting_uploads(client.app, channel).size() == 10);
  CHECK(client.app.state<app::Toasts>().list.size() == 1);
}

TEST_CASE_FIXTURE(Fixture, "files are looked at beside the interface, and of the pictures only small ones are read") {
  const auto small = std::filesystem::temp_directory_path() / ("talverno-small-" + std::to_string(getpid()) + ".png");
  const auto huge = std::filesystem::temp_directory_path() / ("talverno-huge-" + std::to_string(getpid()) + ".png");
  files::replace(small, "a picture");
  files::replace(huge, "");
  std::filesystem::resize_file(huge, uintmax_t(3) << 30);
  attach_files(client.app, channel, {{"/nowhere/cat.png", small, huge}});
  CHECK(waiting_uploads(client.app, channel).size() == 3);  // Enter would send them
  for (int i = 0; i < 1000 && !shows("3072.0 MB"); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    app::open_mail(client.app, client.screen.ctx());
    frames();
  }
  std::filesystem::remove(huge);
  std::filesystem::remove(small);
  frames(2);
  REQUIRE(waiting_uploads(client.app, channel).size() == 2);
  CHECK(load_bytes(waiting_uploads(client.app, channel)[0]).value_or(nullptr) != nullptr);
  CHECK(std::get<std::filesystem::path>(waiting_uploads(client.app, channel)[1].source) == huge);
  CHECK(shows("Couldn't read cat.png: No such file or directory"));
}

TEST_CASE_FIXTURE(Fixture, "slow mode counts down after a message, but not for moderators") {
  constexpr const char* CHANNEL =
      R"({"id": "12", "type": 0, "guild_id": "10", "name": "general", "rate_limit_per_user": 30})";
  json::Reader slow(CHANNEL);
  store::apply_channel_update(client.app.store(), slow, store::AsOf::now());
  frames();
  CHECK_FALSE(shows("Slow mode"));
  json::Reader someone_elses(R"({"id": "10", "owner_id": "4"})");
  store::apply_guild_update(client.app.store(), someone_elses, store::AsOf::now());
  frames();
  CHECK(shows("Slow mode"));
  type("hi");
  key(Key::Enter);
  frames();
  CHECK(shows("0:30"));
}

TEST_CASE_FIXTURE(Fixture, "a scheduled message goes to the service with its time") {
  int64_t& send_at = app::draft(client.app, channel).send_at;
  const int64_t at = format::now_ms() / 60000 * 60000 + 3600000;
  send_at = at;
  key(Key::Enter);
  CHECK(send_at == at);  // there is nothing to send
  const auto& reply = app::draft(client.app, channel).reply.message;
  app::start_reply(client.app, channel, store::history(client.app.store(), channel)->messages.back().id);
  auto& plugins = app::plugin_host(client.app).entries;
  plugins.push_back({.plugin = &plindor::plugins::SILENT_MESSAGE_TOGGLE, .enabled = true});
  type("later");
  key(Key::Enter);
  plugins.pop_back();
  CHECK(send_at == 0);
  CHECK_FALSE(client.has_sent<commands::SendMessage>());
  const auto request = client.sent<commands::HttpRequest>();
  CHECK(request.path == "/users/@me/scheduled-messages");
  client.receive(backend::events::RequestDone{request.key, std::unexpected(app::ApiError{{"no"}})});
  frames();
  CHECK(text() == "later");
  CHECK(send_at == at);
  text().clear();
  const std::string written = to_text(*request.body);
  CHECK(written.contains(R"("content":"later")"));
  CHECK(written.contains(":00.000Z\""));
  CHECK(written.contains(R"("flags":0)"));

  send_at = format::now_ms() - 1;
  type("too late");
  key(Key::Enter);
  CHECK(shows("That time has already passed."));
  CHECK(reply);  // it stays for the next message that is sent
}

TEST_CASE_FIXTURE(Fixture, "the context menu cuts what was selected before the click") {
  type("one two");
  key(Key::ArrowLeft, {.ctrl = true, .shift = true, .command = true});
  const Rect box = client.screen.find(app::message_box(client.app, channel))->rect;
  client.screen.move({box.min.x + 20, box.center().y});
  frames();
  client.screen.press(PointerButton::Secondary);
  frames();
  client.screen.release(PointerButton::Secondary);
  frames(3);
  click("Cut");
  CHECK(text() == "one ");
  type("more");
  CHECK(text() == "one more");
}

}
