#include <doctest/doctest.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "local/accounts.h"
#include "testing/client.h"
#include "testing/signed_in.h"
#include "ui/login/server_form.h"
#include "ui/main_frame/main_frame.h"

using ui::login::ServerForm;

TEST_CASE("login: the first thing that is missing is named, and nothing is sent") {
  const std::pair<ServerForm, const char*> FORMS[] = {
      {{.server = " ", .login = "ana", .password = "x"}, "Enter the server's address"},
      {{.server = "chat.example"}, "Enter your email or username"},
      {{.server = "chat.example", .registers = true}, "Enter your email"},
      {{.server = "chat.example", .login = "a@b", .registers = true}, "Choose a username"},
      {{.server = "chat.example", .login = "ana"}, "Enter your password"},
      {{.server = "http://chat.example", .login = "ana", .password = " "}, "Use an https address"},
  };
  testing::Client client;
  for (auto [form, problem] : FORMS) {
    submit(form, client.screen.ctx());
    CHECK(form.error == problem);
    CHECK_FALSE(form.attempt);
  }
}

TEST_CASE("login: who adds an account can go back to the one that runs") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { ui::main_frame::draw_main_frame(client.app, ctx); };
  client.app.state<app::Session>().account = discord::model::AccountId{"", {1}};
  app::begin_add_account(client.app);
  CHECK_FALSE(client.app.state<app::Session>().wanted);
  client.screen.frames(2, draw);
  CHECK(client.screen.painted("Sign in to add an account"));
  client.app.state<ServerForm>().password = "secret";

  SUBCASE("") {
    client.screen.click("Close", draw);
    client.screen.frames(2, draw);
    CHECK(client.app.state<app::Session>().wanted);
    CHECK(client.app.state<ServerForm>().password.empty());
  }
  SUBCASE("unless that has ended meanwhile") {
    app::session_ended(client.app, "a test");
    client.screen.frames(2, draw);
    client.screen.click("Close", draw);
    client.screen.frames(2, draw);
    CHECK_FALSE(client.app.state<app::Session>().wanted);
  }
}

TEST_CASE("login: whoever left their keyring locked is told so, and is signed in once it is open") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { ui::main_frame::draw_main_frame(client.app, ctx); };
  const discord::model::AccountId ana{"https://chat.example", {1}};
  app::adopt_saved_login(client.app, {.active = ana}, "");
  client.receive(backend::events::SavedLogin{std::unexpected(secret_store::WhyMissing::Locked)});
  client.screen.frames(2, draw);
  CHECK(client.screen.painted("The system's credential store is locked, so your saved login can't be read yet."));
  client.receive(backend::events::SavedLogin{"token"});
  CHECK(client.app.state<app::Session>().wanted);
  CHECK(client.app.state<app::Session>().account == ana);
}

TEST_CASE("login: the desktop asks for the keyring's password once the window is up, which would cover the question") {
  testing::Client client;
  const accounts::Saved saved{.active = discord::model::AccountId{"https://chat.example", {1}}};
  app::connect_saved_login(client.app.link(), saved);
  CHECK_FALSE(client.sent<backend::commands::StartSession>().may_ask);
  client.app.state<app::Session>() = {};  // ends the demo
  app::adopt_saved_login(client.app, saved, "");
  client.forget_sent();
  app::ask_for_saved_login(client.app);
  const auto asked = client.sent<backend::commands::StartSession>();
  CHECK((asked.account == saved.active && asked.token.empty() && asked.may_ask));
  client.receive(backend::events::SavedLogin{"token"});
  client.forget_sent();
  app::ask_for_saved_login(client.app);
  CHECK_FALSE(client.has_sent<backend::commands::StartSession>());
}

TEST_CASE("login: only Discord itself is said to flag accounts for repeated logins") {
  for (const char* server : {"https://discord.com", "https://chat.example"}) {
    testing::Client client;
    client.app.state<app::Session>().server = server;
    client.app.state<app::LoginScreen>().signed_in = std::chrono::steady_clock::now();
    app::session_ended(client.app, "a test");
    INFO(std::string(server));
    CHECK(client.app.state<app::LoginScreen>().error.contains("flagged") ==
          (server == std::string("https://discord.com")));
  }
}

TEST_CASE("login: the rest of what one writes isn't typed into the form when the service ends the login") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  SUBCASE("in the message box") {}
  SUBCASE("in a dialog") {
    ana.key(toolkit::Key::K, {.ctrl = true, .command = true});
  }
  ana.type("The key is ");
  app::session_ended(ana.app, "a test");
  server.settle();
  ana.type("behind the rice");
  ana.key(toolkit::Key::Enter);
  const ServerForm& form = ana.app.state<ServerForm>();
  CHECK(form.login + form.password == "");
  CHECK(form.server == server.world.address);
  CHECK(form.error.empty());
  ana.key(toolkit::Key::Tab);
  ana.type("ana");
  CHECK(form.login == "ana");
}

TEST_CASE("login: typing goes on in the field that is to be filled, whatever had the keyboard before") {
  testing::Client client;
  const auto draw = [&](toolkit::Context& ctx) { ui::main_frame::draw_main_frame(client.app, ctx); };
  const auto enter = [&](std::string_view text) {
    client.screen.frames(4, draw);
    client.screen.type(text);
    client.screen.frames(2, draw);
    client.screen.key(toolkit::Key::Enter);
    client.screen.frames(2, draw);
  };
  client.screen.frames(4, draw);
  client.app.state<app::Session>().server = "http://chat.example";
  app::session_ended(client.app, "a test");
  enter("ana");
  enter("secret");
  CHECK(client.app.state<ServerForm>().login == "ana");
  CHECK(client.app.state<ServerForm>().password == "secret");
  enter("Secret");  // replaces the refused one
  CHECK(client.app.state<ServerForm>().password == "Secret");

  client.app.state<ServerForm>().registers = true;
  client.app.state<ServerForm>().username = "ben";
  enter("Secret");
  enter("zoe");  // replaces the name, which may be taken
  CHECK(client.app.state<ServerForm>().username == "zoe");
  CHECK(client.app.state<ServerForm>().password == "Secret");
}

TEST_CASE("login: one whose server's address is refused goes nowhere, and the form says why") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const size_t before = server.seen("/").size();
  app::start_session(ana.app, discord::model::AccountId{"http://chat.example", {1}}, "a token for elsewhere");
  CHECK(ana.shows("Use an https address"));
  CHECK(ana.app.state<ServerForm>().server == "http://chat.example");
  CHECK(server.seen("/").size() == before);
}
