#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/messages/send_message.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "discord/testing/captcha.h"
#include "discord/testing/chat_server.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/messages.h"
#include "testing/signed_in.h"
#include "testing/web_views.h"
#include "ui/login/captcha_prompt.h"
#include "ui/login/server_form.h"

namespace {

using namespace discord::testing;
using platform::WebEvent;
using toolkit::Key;

constexpr char TITLE[] = "Wait! Are you human?";

struct Suspect {
  explicit Suspect(const char* name = "ben") : client(server, name) {
    server.world.state<Captchas>().are_demanded = true;
  }

  void write(std::string_view text) {
    client.type(text);
    client.key(Key::Enter);
  }
  void answer(std::string key = CAPTCHA_SOLUTION) {
    REQUIRE(client.shows(TITLE));
    REQUIRE(pages.last().place);
    pages.last().post(pages.last().capability() + key);
    server.settle();
  }
  bool tells(std::string_view part) {
    server.settle();
    return std::ranges::any_of(client.screen.texts(), [&](const auto& one) { return one.text.contains(part); });
  }
  std::string_view newest_message() { return server.channel(GENERAL).messages.back()["content"].text(); }
  bool is_sending() { return store::history(client.app.store(), GENERAL)->messages.back().pending; }

  testing::Server server;
  testing::SignedIn client;
  testing::WebViews pages{client.app};
};

TEST_CASE_FIXTURE(Suspect, "captcha: it takes no word of the next message") {
  write("I am no robot");
  REQUIRE(client.shows(TITLE));
  client.type("and how are you");
  CHECK_FALSE(pages.last().place);
  client.screen.advance(2);
  client.frame();
  answer();
  CHECK(client.shows("and how are you"));
}

TEST_CASE_FIXTURE(Suspect, "captcha: a message is held, and goes out with the answer of our own page alone") {
  write("I am no robot");
  REQUIRE(client.shows(TITLE));
  CHECK(tells(server.world.address));  // which isn't the service's
  client.key(Key::K, {.ctrl = true});
  CHECK_FALSE(tells("Where would you like to go?"));

  auto& page = pages.last();
  page.post(CAPTCHA_SOLUTION);
  page.post(page.capability() + std::string(32768, 'x'));
  page.events.push_back({WebEvent::Message, "https://a.hcaptcha.com/", page.capability() + CAPTCHA_SOLUTION});
  CHECK(client.shows(TITLE));
  CHECK(is_sending());

  answer();
  CHECK(newest_message() == "I am no robot");
  CHECK_FALSE(client.shows(TITLE));
  CHECK_FALSE(page.is_open);
}

TEST_CASE_FIXTURE(Suspect, "captcha: a held message fails unless it is solved") {
  write("beep");
  SUBCASE("by Escape") {
    client.key(Key::Escape);
  }
  SUBCASE("by a wrong answer, without a third attempt") {
    answer("wrong");
    CHECK(tells("Discord wants a captcha for this message"));
  }
  SUBCASE("by Escape, while another request waits for its own") {
    send_command(client.app.link(), backend::commands::SendFriendRequestByName{"finn"});
    server.settle();
    CHECK(pages.opened() == 1);
    client.key(Key::Escape);
    answer();
    CHECK(server.person("finn").relationships.contains(server.person("ben").id));
  }
  SUBCASE("by Cancel after the provider's script was blocked") {
    answer("!blocked");
    CHECK(client.shows("hCaptcha's script could not be loaded."));
    client.click("Cancel");
  }
  SUBCASE("by Cancel after the helper has gone") {
    pages.last().events.push_back({.kind = WebEvent::Ended, .text = "gone"});
    CHECK(client.shows("Couldn't open the captcha: gone"));
    client.click("Cancel");
  }
  CHECK_FALSE(ui::login::is_captcha_pending(client.app));
  CHECK_FALSE(is_sending());
  CHECK(newest_message() != "beep");
}

TEST_CASE_FIXTURE(Suspect, "captcha: a friend request is sent again") {
  send_command(client.app.link(), backend::commands::UpdateFriend{server.person("finn").id});
  REQUIRE(server.until([&] { return pages.opened() == 1; }));
  answer();
  CHECK(server.until([&] { return server.person("finn").relationships.contains(server.person("ben").id); }));
}

TEST_CASE_FIXTURE(Suspect, "captcha: it may stand before any change, such as a first message to somebody") {
  app::message_user_in_passing(client.app, server.person("eve").id, "hello");
  answer();  // for the conversation
  answer();  // for the message
  const store::Channel* talk = store::direct_message_with(client.app.store(), server.person("eve").id);
  REQUIRE(talk);
  CHECK(server.channel(talk->id).messages.size() == 1);
}

TEST_CASE_FIXTURE(Suspect, "captcha: who signs in elsewhere is told that it is that server which asks") {
  ChatServer elsewhere;
  elsewhere.with_world([](World& world) { world.state<Captchas>().are_demanded = true; });
  app::begin_add_account(client.app);
  auto& form = client.app.state<ui::login::ServerForm>();
  form = {.server = elsewhere.address(), .login = "ben", .password = "ben"};
  submit(form, client.app.ctx());
  CHECK(server.until([&] { return tells(elsewhere.address() + " asks you"); }));
}

TEST_CASE("captcha: the dialog to join a server waits behind it with what was typed") {
  Suspect finn("finn");
  finn.client.click("Add a Server");
  finn.client.click("Join a Server");
  finn.write("kitchen");
  CHECK_FALSE(finn.client.screen.find("Join Server"));
  finn.client.click("Cancel");
  finn.client.click("Join Server");
  finn.answer();
  CHECK(store::guild(finn.client.app.store(), KITCHEN));
}

}
