#include <thread>

#include <doctest/doctest.h>

#include "app/account/session.h"
#include "app/navigation.h"
#include "backend/link.h"
#include "base/text/url.h"
#include "calls/connection.h"
#include "discord/addresses.h"
#include "discord/testing/chat_server.h"
#include "discord/testing/edits.h"
#include "discord/testing/furniture.h"
#include "discord/testing/hosts.h"
#include "local/accounts.h"
#include "main/frame_steps.h"
#include "media/net_images/loaders.h"
#include "net/testing/named_hosts.h"
#include "store/messages.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "testing/web_views.h"
#include "toolkit/testing.h"
#include "ui/composer/uploads.h"
#include "voice/call/engine.h"
#include "voice/testing/voice_server.h"

namespace {

using namespace std::chrono_literals;
using discord::model::Message, discord::testing::GENERAL, discord::testing::VoiceRooms;
using toolkit::Context;

// The service as it is documented: each of its hosts refuses requests that belong to another host.
struct ServiceItself {
  ServiceItself() {
    server.with_world(discord::testing::furnish);
    server.serve_calls({.admit =
                            [this](uint64_t room, uint64_t group, uint64_t user, std::string session) {
                              const auto pass = voices.admit(room, group, user, std::move(session));
                              return VoiceRooms::Pass{pass.token, fmt::format("{}:443", VOICE_HOST)};
                            },
                        .dismiss = [this](uint64_t room, uint64_t user) { voices.dismiss(room, user); }});
    server.with_world([this](discord::testing::World& world) {
      world.address = discord::addresses::WEB;
      token = world.person_by_name("ana")->token;
    });
  }

  // The hosts that were asked for a gateway, in the order of the requests.
  std::vector<std::string> gateways() const {
    std::vector<std::string> hosts;
    for (const auto& request : server.seen("/gateway"))
      hosts.emplace_back(net::find_header(request.headers, "host").value_or(""));
    return hosts;
  }

  static constexpr std::string_view VOICE_HOST = "c-kitchen.discord.media";
  voice::testing::VoiceServer voices;
  discord::testing::ChatServer server;
  net::testing::NamedHosts hosts{discord::testing::service_hosts(),
                                 *text::parse_url(server.address())->port,
                                 {VOICE_HOST, *text::parse_url(voices.address())->port}};
  std::string token;
};

// The program without its window, on a machine with these files.
struct Client {
  explicit Client(const std::filesystem::path& files) {
    fonts::install_fonts(screen.ctx(), "en-US");
    palette::apply(palette::for_theme("dark"), screen.ctx());
    accounts::Saved saved = accounts::load(files / "accounts.json");
    app::connect_saved_login(app.link(), saved);
    app::adopt_saved_login(app, std::move(saved), accounts::load_server(files / "server"));
    app::ask_for_saved_login(app);
  }

  void draw(Context& ctx) { client::run_frame(app, ctx); }
  bool until(auto&& condition) {
    for (const auto end = std::chrono::steady_clock::now() + 20s; std::chrono::steady_clock::now() < end;) {
      screen.frame([&](Context& ctx) { draw(ctx); });
      if (condition()) return true;
      std::this_thread::sleep_for(5ms);
    }
    return false;
  }
  void click(std::string_view label) {
    screen.click(label, [&](Context& ctx) { draw(ctx); });
  }

  void sign_in(const std::string& token) {
    for (int frames = 0; frames < 3; ++frames) REQUIRE(until([&] { return screen.painted("Log In with Discord"); }));
    click("Log In with Discord");
    REQUIRE(until([&] { return pages.opened() == 1; }));
    pages.last().post(pages.last().capability() + token);
    REQUIRE(until([&] { return is_in(); }));
  }

  const Message* newest() {
    const store::HistoryState* history = store::history(app.store(), GENERAL);
    return history && history->loaded() && !history->messages.empty() ? &history->messages.back() : nullptr;
  }
  bool is_in() { return app.state<app::Session>().connection == app::Connection::Connected && newest(); }

  toolkit::testing::Harness screen;
  app::App app{screen.ctx(), backend::spawn_network_thread(false)};
  net_images::Loaders pictures{screen.ctx(), {}};
  testing::WebViews pages{app};
};

struct Folder {
  Folder() {
    char name[] = "/tmp/files-XXXXXX";
    path = mkdtemp(name);
  }
  ~Folder() { std::filesystem::remove_all(path); }
  std::filesystem::path path;
};

}

TEST_CASE_FIXTURE(ServiceItself, "who has an account at Discord signs in there after the installation, and stays so") {
  const Folder files;
  const std::string gateway(discord::testing::GATEWAY_HOST), resuming(discord::testing::RESUMING_HOST),
      web(discord::addresses::WEB_HOST);
  {
    Client ana(files.path);
    ana.sign_in(token);
    CHECK(gateways() == std::vector{web, gateway});

    const auto shows = [&](const char* picture) {
      toolkit::TextureLoad load;
      return ana.until([&] {
        load = ana.screen.ctx().load_texture(picture);
        return std::holds_alternative<toolkit::Texture>(load);
      });
    };
    CHECK(shows("https://cdn.discordapp.com/avatars/1/a.png"));
    CHECK(shows("https://media.discordapp.net/stickers/1.png"));

    ui::composer::attach(ana.app, GENERAL, {{"notes.txt", std::make_shared<const std::string>("some words")}});
    ana.screen.key(toolkit::Key::Enter);
    CHECK(ana.until([&] { return !ana.newest()->attachments.empty() && !ana.newest()->pending; }));
    CHECK(ana.newest()->attachments[0].url.starts_with("https://cdn.discordapp.com/attachments/"));

    server.drop_gateways();
    server.with_world([](discord::testing::World& world) {
      post_message(world, world.channels.at(GENERAL), *world.person_by_name("ben"),
                   json::object({{"content", "Still there?"}}));
    });
    CHECK(ana.until([&] { return ana.newest()->content == "Still there?"; }));
    CHECK(gateways() == std::vector{web, gateway, resuming});
  }
  Client again(files.path);
  CHECK(again.until([&] { return again.is_in(); }));
  CHECK(again.app.state<app::Session>().server == discord::addresses::WEB);
  CHECK(gateways() == std::vector{web, gateway, resuming, web, gateway});

  for (const auto& request : server.seen("")) {
    CAPTURE(request.path);
    CHECK_FALSE(request.path.empty());  // empty: a request went to a host that doesn't serve it
    if (net::find_header(request.headers, "host") != web)
      CHECK_FALSE(net::find_header(request.headers, "authorization"));
  }
}

// Tests only the connection to the voice server: the media would need a public address.
TEST_CASE_FIXTURE(ServiceItself, "a call at Discord goes to the voice server that it names") {
  const Folder files;
  Client ana(files.path);
  ana.sign_in(token);
  ana.click("Lounge");
  CHECK(ana.until([&] { return voices.counts().identified > 0; }));
  voice_call::leave_voice(ana.app);
  voice::loaded_engine()->finish(1min);
}
