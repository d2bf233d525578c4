#include <doctest/doctest.h>
#include <netinet/in.h>
#include <sys/fsuid.h>
#include <sys/socket.h>
#include <unistd.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/toasts.h"
#include "local/accounts.h"
#include "local/prefs/privacy.h"
#include "net/strangers.h"
#include "testing/clicks.h"
#include "testing/signed_in.h"
#include "testing/web_views.h"
#include "ui/login/server_form.h"

namespace {

using platform::WebEvent;

struct AtLogin {
  AtLogin() { app::begin_add_account(client.app); }

  void ask_for_page(std::string address) {
    client.app.state<ui::login::ServerForm>().server = std::move(address);
    client.click("Log In with Discord");
  }

  testing::Server server;
  testing::SignedIn client{server, "ana"};
  testing::WebViews pages{client.app};
  app::Session& session = client.app.state<app::Session>();
};

TEST_CASE_FIXTURE(AtLogin, "login: a screen reader hears each field's label, and never the password") {
  client.click("Password");
  client.type("secret");
  REQUIRE(client.app.state<ui::login::ServerForm>().password == "secret");
  const toolkit::WidgetNode* field = client.screen.find(toolkit::Id::of("login", "password"));
  CHECK(field->label == "Password");
  CHECK(field->value == "");
}

TEST_CASE_FIXTURE(AtLogin, "login: what is typed behind an emptied address isn't for the server that stood there") {
  client.click("Server");
  client.key(toolkit::Key::A, {.ctrl = true, .command = true});
  client.key(toolkit::Key::Delete);
  client.click("Password");
  client.type("secret");
  client.click("Log In");
  CHECK(client.shows("Enter the server's address"));
}

TEST_CASE_FIXTURE(AtLogin, "login page: a server on another machine is named before the page opens") {
  ask_for_page("https://chat.example");
  CHECK(client.shows("Give your Discord login to chat.example?"));
  client.key(toolkit::Key::Enter);
  client.key(toolkit::Key::Escape);
  CHECK(pages.opened() == 0);

  client.click("Log In with Discord");
  client.click("Continue");
  CHECK(pages.last().settings.page.address == "https://discord.com/login");
  CHECK(pages.last().settings.data_folder.empty());
  CHECK(pages.last().place);
  app::toast_until_closed(client.app, "Attach it again", toolkit::Id::of("lost_files"));
  client.frame();
  CHECK(pages.last().place.value().covers.size() == 1);
  testing::click_last(client, "Close");
  CHECK(pages.last().place.value().covers.empty());
}

TEST_CASE_FIXTURE(AtLogin, "login page: who has chosen no server of their own logs in to Discord itself") {
  server.world.address = "https://discord.com";
  SUBCASE("after the installation") {
    ask_for_page(accounts::load_server("no such file"));
    CHECK_FALSE(client.shows("Password"));  // the password is for the page
  }
  SUBCASE("instead of a server that one has used") {
    for (const char* address : {"https://chat.example", "http://127.0.0.1:8787"}) {
      ask_for_page(address);
      CHECK(pages.opened() == 0);
      client.key(toolkit::Key::Escape);
    }
    client.click("Log In with Discord");
    client.click("Log in to Discord itself");
  }
  REQUIRE(pages.opened() == 1);
  pages.last().post(pages.last().capability() + server.person("ben").token);
  CHECK(client.shows("general"));
  CHECK(session.account == discord::model::AccountId{"https://discord.com", server.person("ben").id});
}

TEST_CASE_FIXTURE(AtLogin, "login: another user who holds the port of this machine is named, and let in once allowed") {
  if (getuid() != 0) return;  // only root can open a port as somebody else
  setfsuid(4321);
  const int theirs = socket(AF_INET, SOCK_STREAM, 0);
  setfsuid(0);
  sockaddr_in place{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
  socklen_t size = sizeof place;
  auto* const address = reinterpret_cast<sockaddr*>(&place);
  REQUIRE((bind(theirs, address, size) == 0 && listen(theirs, 1) == 0 && getsockname(theirs, address, &size) == 0));
  const int port = ntohs(place.sin_port);

  auto& form = client.app.state<ui::login::ServerForm>();
  form = {.server = fmt::format("127.0.0.1:{}", port), .login = "ana", .password = "secret"};
  bool is_form = false;
  SUBCASE("to the running session") {
    REQUIRE(net::is_refused("127.0.0.1", port));
    CHECK_FALSE(client.shows("is run by 4321"));  // not while another account is being added
    session.wanted = true;
    REQUIRE(net::is_refused("127.0.0.1", port));
  }
  SUBCASE("to the login that was sent") {
    is_form = true;
    client.click("Log In");
    while (form.attempt) client.frame();
  }
  const auto& trusted = client.app.state<prefs::Privacy>().trusted_strangers;
  CHECK(client.shows("is run by 4321, another user of this computer"));
  client.key(toolkit::Key::Enter);
  CHECK(trusted.empty());
  client.click("Continue");
  CHECK(trusted == std::vector{fmt::format("4321@127.0.0.1:{}", port)});
  CHECK_FALSE(net::is_refused("127.0.0.1", port));
  CHECK(bool(form.attempt) == is_form);  // a form that is still being filled in isn't sent
  close(theirs);
}

TEST_CASE_FIXTURE(AtLogin, "login page: a token counts only with this opening's capability, from the service") {
  const std::string token = server.person("ben").token;
  ask_for_page("discord.com");
  const std::string earlier = pages.last().capability();
  pages.last().events.push_back({.kind = WebEvent::NotLoaded, .text = "offline"});
  CHECK(client.shows("Couldn't open Discord's login page: offline"));

  client.click("Log In with Discord");
  auto& page = pages.last();
  page.post(earlier + token);
  page.post(page.capability() + token + "\r\nX-Forged: 1");
  page.events.push_back({WebEvent::Message, "https://hcaptcha.com/", page.capability() + token});
  page.post("note:" + page.capability() + "No passkeys today");
  CHECK(client.shows("No passkeys today"));
  CHECK_FALSE(session.wanted);

  page.post(page.capability() + token);
  client.frame();
  CHECK(session.token == token);
  CHECK(session.server == "https://discord.com");
  CHECK_FALSE(page.is_open);
}

TEST_CASE_FIXTURE(AtLogin,
                  "login page: it makes way for the question about a link that leaves it, and closes on Escape") {
  ask_for_page("discord.com");
  pages.last().events.push_back({WebEvent::Refused, "https://example.org/"});
  CHECK_FALSE(client.shows("Leaving TalVerno"));  // the page did that, not the user
  pages.last().events.push_back({.kind = WebEvent::Refused, .address = "https://example.org/", .by_click = true});
  CHECK(client.shows("Leaving TalVerno"));
  CHECK_FALSE(pages.last().place);
  client.key(toolkit::Key::Escape);
  CHECK(pages.last().place);
  client.key(toolkit::Key::Escape);
  CHECK_FALSE(pages.last().is_open);
}

}
