#include <cstdlib>
#include <thread>

#include <doctest/doctest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/link.h"
#include "base/files.h"
#include "discord/testing/chat_server.h"
#include "local/accounts.h"
#include "local/data_folders.h"
#include "main/frame_steps.h"
#include "store/messages.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "toolkit/testing.h"
#include "ui/chat/actions/share_dialog.h"

namespace {

using namespace std::chrono_literals;
using discord::model::Message, discord::model::Snowflake;
using discord::testing::ChatServer, discord::testing::Fault;
using toolkit::Context, toolkit::Key;
using Texts = std::vector<std::string>;

// A client with everything but a window, signed in to the server.
struct SignedIn {
  toolkit::testing::Harness screen;
  app::App app{screen.ctx(), backend::spawn_network_thread(false)};

  SignedIn(ChatServer& server, const char* name) {
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
    app::login_with_token(app, server.add_user(name, name), server.address());
  }

  void frame() {
    screen.frame([&](Context& ctx) { client::run_frame(app, ctx); });
  }

  void write(const std::string& text) {
    screen.type(text);
    frame();
    screen.key(Key::Enter);
    frame();
  }

  const std::vector<Message>& messages() {
    static const std::vector<Message> NONE;
    const store::HistoryState* history = store::history(app.store(), app::place(app).channel.value_or(Snowflake{}));
    return history ? history->messages : NONE;
  }

  // The messages as they are listed; those on their way are in brackets.
  Texts texts() {
    Texts texts;
    for (const Message& message : messages())
      texts.push_back(message.pending || message.failed ? "(" + message.content + ")" : message.content);
    return texts;
  }

  bool is_ready() {
    const auto channel = app::place(app).channel;
    const store::HistoryState* history = channel ? store::history(app.store(), *channel) : nullptr;
    return app.state<app::Session>().connection == app::Connection::Connected && history && history->loaded();
  }
};

struct Conversation {
  ChatServer server;
  SignedIn ana{server, "ana"}, ben{server, "ben"};

  Conversation() {
    REQUIRE(until([&] { return ana.is_ready() && ben.is_ready(); }));
  }

  bool until(auto&& condition, std::chrono::seconds limit = 20s) {
    for (const auto end = std::chrono::steady_clock::now() + limit; std::chrono::steady_clock::now() < end;) {
      ana.frame();
      ben.frame();
      if (condition()) return true;
      std::this_thread::sleep_for(5ms);
    }
    return false;
  }

  // Each message once, in the same order, on both sides.
  void check_both_show(const Texts& expected) {
    const bool agree = until([&] { return ana.texts() == expected && ben.texts() == expected; });
    CHECK(agree);
    if (!agree) {
      CHECK(ana.texts() == expected);
      CHECK(ben.texts() == expected);
    }
  }
};

}

// The thread sanitizer can't see how the libraries behind the desktop's secrets lock.
extern "C" const char* __tsan_default_suppressions();
extern "C" const char* __tsan_default_suppressions() {
  return "called_from_lib:libglib-2.0.so.0\ncalled_from_lib:libgobject-2.0.so.0\n"
         "called_from_lib:libgio-2.0.so.0\ncalled_from_lib:libsecret-1.so.0\n";
}

TEST_CASE_FIXTURE(Conversation,
                  "two clients chat with each other, through lost connections and a restart of the server") {
  Texts said;
  const auto write = [&](SignedIn& who, const char* text) {
    who.write(text);
    said.push_back(text);
    check_both_show(said);
  };
  write(ana, "Tea?");
  write(ben, "With milk.");

  server.drop_gateways();
  write(ana, "Sugar?");

  server.restart(1s);
  ben.write("No, thanks.");
  ben.write("Well, one.");
  check_both_show({"Tea?", "With milk.", "Sugar?", "No, thanks.", "Well, one."});
  CHECK(ana.app.state<app::Toasts>().list.size() <= 1);  // at most the one that the login can't be saved
}

TEST_CASE_FIXTURE(Conversation, "a message arrives once, whatever the server does to the request") {
  struct Trouble {
    const char* what;
    Fault fault;
  };
  const Trouble TROUBLES[] = {
      {"refused by a broken server", {.kind = Fault::Status, .status = 503, .times = 2}},
      {"put off", {.kind = Fault::RateLimit, .seconds = 0.2, .times = 2}},
      {"no answer", {.kind = Fault::Cut}},
      {"half an answer", {.kind = Fault::Cut, .after = 60}},
      {"a garbled answer", {.kind = Fault::Garble, .after = 20}},
      {"a slow answer", {.kind = Fault::Slow}},
  };
  Texts said;
  const std::string route = "/channels/" + to_string(*app::place(ana.app).channel) + "/messages";
  for (const auto& [what, fault] : TROUBLES) {
    INFO(std::string(what));
    server.fault(route, fault);
    ana.write(what);
    said.push_back(what);
    check_both_show(said);
  }
}

TEST_CASE_FIXTURE(Conversation, "a forwarded message brings a copy of what it said") {
  ana.write("Tea?");
  check_both_show({"Tea?"});
  const Snowflake channel = *app::place(ana.app).channel;
  const auto draw = [&](Context& ctx) { client::run_frame(ana.app, ctx); };
  ui::chat::share_dialog::forward(ana.app, channel, ana.messages().front().id);
  ana.screen.frames(3, draw);
  ana.screen.click("#" + std::string(store::channel_name(ana.app.store(), channel)), draw);
  ana.screen.click("Send", draw);
  REQUIRE(until([&] { return ben.messages().size() == 2; }));
  const Message& forwarded = ben.messages().back();
  REQUIRE(forwarded.message_snapshots.size() == 1);
  CHECK(forwarded.message_snapshots[0].message.content == "Tea?");
}

// One client alone with the server.
struct Alone {
  ChatServer server;
  SignedIn client{server, "ana"};

  bool until(auto&& condition) {
    for (int i = 0; i < 2000 && !condition(); ++i) {
      client.frame();
      std::this_thread::sleep_for(5ms);
    }
    return condition();
  }
  std::string name() { return client.app.store()->me ? client.app.store()->me->username : ""; }
};

TEST_CASE_FIXTURE(Alone, "accounts are switched, and each finds only its own") {
  REQUIRE(until([&] { return client.is_ready(); }));
  const discord::model::AccountId ana = *client.app.state<app::Session>().account;
  app::begin_add_account(client.app);
  client.frame();
  CHECK_FALSE(client.app.state<app::Session>().wanted);
  CHECK(name() == "ana");  // still there behind the login screen

  app::login_with_token(client.app, server.add_user("ben", "ben"), server.address());
  CHECK(name() == "");
  REQUIRE(until([&] { return client.is_ready(); }));
  CHECK(name() == "ben");
  CHECK(client.app.state<accounts::Saved>().list.size() == 2);

  app::switch_account(client.app, ana);
  REQUIRE(until([&] { return client.is_ready() && name() == "ana"; }));
  app::log_out(client.app);
  CHECK(until([&] { return client.is_ready() && name() == "ben"; }));
  CHECK(client.app.state<accounts::Saved>().list.size() == 1);
}

TEST_CASE_FIXTURE(Alone, "another server's account with the same id gets nothing of the first one, and can't end it") {
  client.app.state<accounts::Saved>().file = data_folders::config() / "accounts.json";
  REQUIRE(until([&] { return client.is_ready(); }));
  const discord::model::AccountId ana = *client.app.state<app::Session>().account;
  const Snowflake channel = *app::place(client.app).channel;
  client.write("Tea?");
  REQUIRE(until([&] { return client.texts() == Texts{"Tea?"}; }));
  client.screen.type("a secret");
  client.frame();
  files::replace(data_folders::of_account(ana) / "file", "kept");

  ChatServer other;  // with the same people
  std::string token;
  using discord::testing::World;
  server.with_world([&](World& world) {
    other.with_world([&](World& same) {
      same.people = world.people;
      same.guilds = world.guilds;
      token = same.person_by_name("ana")->token += "-of-the-other";
    });
  });
  app::begin_add_account(client.app);
  app::login_with_token(client.app, token, other.address());
  REQUIRE(until([&] { return client.is_ready(); }));
  const discord::model::AccountId impostor = *client.app.state<app::Session>().account;
  REQUIRE(impostor.user == ana.user);
  REQUIRE(app::place(client.app).channel == channel);
  CHECK(client.texts().empty());
  CHECK(app::draft(client.app, channel).text.empty());
  CHECK(client.app.state<accounts::Saved>().list.size() == 2);
  CHECK_FALSE(std::filesystem::exists(data_folders::of_account(impostor) / "file"));

  constexpr uint16_t AUTHENTICATION_FAILED = 4004;
  other.drop_gateways(AUTHENTICATION_FAILED);
  REQUIRE(until([&] { return client.is_ready() && client.app.state<app::Session>().account == ana; }));
  CHECK(until([&] { return client.texts() == Texts{"Tea?"}; }));
  CHECK(app::draft(client.app, channel).text == "a secret");
  CHECK(client.app.state<accounts::Saved>().list.size() == 1);
  CHECK(files::read(data_folders::of_account(ana) / "file") == "kept");
  CHECK(accounts::login(ana));
}

TEST_CASE_FIXTURE(Alone, "an account that an older version had at another server than its last one is found there") {
  REQUIRE(until([&] { return client.is_ready(); }));
  ChatServer other;
  const std::string token = other.add_user("ben", "ben");
  const Snowflake ben = *accounts::owner(token);
  const accounts::Saved taken_over{.list = {{.id = {server.address(), ben}}},
                                   .file = data_folders::config() / "accounts.json"};
  const discord::model::AccountId right{other.address(), ben};
  accounts::keep_login(right, token, [](auto&) {});
  files::replace(data_folders::of_account(taken_over.list[0].id) / "file", "kept");
  client.app.state<accounts::Saved>() = taken_over;

  app::switch_account(client.app, taken_over.list[0].id);
  REQUIRE(until([&] { return client.is_ready() && name() == "ben"; }));
  CHECK(client.app.state<app::Session>().account == right);
  CHECK(client.app.state<accounts::Saved>().list.size() == 1);
  CHECK(files::read(data_folders::of_account(right) / "file") == "kept");
}

// Accepts every request and answers none, like a desktop that waits for its user's password.
class SilentDesktop {
 public:
  SilentDesktop() {
    sockaddr_un address{.sun_family = AF_UNIX};
    path_.copy(address.sun_path, sizeof address.sun_path - 1);
    REQUIRE(bind(socket_, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0);
    REQUIRE(listen(socket_, 10) == 0);
    setenv("DBUS_SESSION_BUS_ADDRESS", ("unix:path=" + path_).c_str(), 1);
  }
  ~SilentDesktop() {
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    close(socket_);
    unlink(path_.c_str());
  }

 private:
  std::string path_ = "/tmp/talverno-desktop-" + std::to_string(getpid());
  int socket_ = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
};

TEST_CASE_FIXTURE(Alone, "nothing waits while the desktop asks for a password") {
  REQUIRE(until([&] { return client.is_ready(); }));
  const discord::model::AccountId ana = *client.app.state<app::Session>().account;
  const SilentDesktop desktop;
  app::login_with_token(client.app, server.add_user("ben", "ben"), server.address());
  REQUIRE(until([&] { return client.is_ready() && name() == "ben"; }));
  app::switch_account(client.app, ana);
  CHECK(until([&] { return client.is_ready() && name() == "ana"; }));
  client.write("Tea?");
  CHECK(until([&] { return client.texts() == Texts{"Tea?"}; }));
  app::log_out(client.app);
  CHECK(until([&] { return client.is_ready() && name() == "ben"; }));
}

TEST_CASE_FIXTURE(Alone, "a login that the server ends leads back to the login screen, which says why") {
  REQUIRE(until([&] { return client.is_ready(); }));
  constexpr uint16_t AUTHENTICATION_FAILED = 4004;
  server.drop_gateways(AUTHENTICATION_FAILED);
  CHECK(until([&] { return !client.app.state<app::Session>().wanted; }));
  CHECK(client.app.state<app::LoginScreen>().error == "Discord ended ana's session. Log in again.");
  CHECK_FALSE(client.app.store()->me);
  CHECK(client.app.state<accounts::Saved>().list.empty());
}
