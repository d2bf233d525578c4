#include <cstdlib>

#include <doctest/doctest.h>

#include "app/navigation.h"
#include "app/settings/plugins.h"
#include "discord/api/server.h"
#include "discord/api/spam_guard.h"
#include "local/prefs/privacy.h"
#include "main/frame_steps.h"
#include "store/channels.h"
#include "testing/client.h"

namespace {

// The client's whole frames, and the addresses that they hand to the desktop.
struct Window {
  ::testing::Client client;
  std::vector<std::string> opened;

  void draw(toolkit::Context& ctx) {
    client::run_frame(client.app, ctx);
    if (const auto link = std::exchange(ctx.output().open_url, {})) opened.push_back(link->url);
  }
  void frames() {
    client.screen.frames(20, [&](toolkit::Context& ctx) { draw(ctx); });
  }
  void open(std::string address) {
    opened.clear();
    client.app.later([=](app::App& app) { app.ctx().open_url(address); });
    frames();
  }
  void click(std::string_view label) {
    client.screen.click(label, [&](toolkit::Context& ctx) { draw(ctx); });
    frames();
  }
  bool shows(std::string_view text) { return client.screen.painted(text); }
  void save(const char* name) {
    if (const char* folder = std::getenv("PICTURES")) client.screen.save_picture(std::string(folder) + "/" + name);
  }
};

}

TEST_CASE("only web addresses open, and only those of trusted sites without a question") {
  enum Outcome { Refused, Asked, Opened };
  const std::pair<const char*, Outcome> CASES[] = {
      {"file:///usr/bin/xterm", Refused},
      {"smb://discord.com/share", Refused},
      {"/usr/bin/xterm", Refused},
      {"--help", Refused},
      {"https://discord.com/x", Opened},
      {"https://Support.DISCORD.com../x", Opened},
      {"https://notdiscord.com/", Asked},
      {"https://discord.com.example.org/", Asked},
      {"https://discord.com@example.org/", Asked},
      {"https://example.org\\.discord.com/", Asked},
  };
  Window window;
  for (const auto& row : CASES) {
    CAPTURE(std::string(row.first));
    window.open(row.first);
    CHECK(window.shows("Leaving TalVerno") == (row.second == Asked));
    CHECK_FALSE(window.shows("discord.com@"));  // it would hide where the link leads
    if (row.second == Asked) window.click("Go Back");
    CHECK(window.opened.size() == size_t(row.second == Opened));
  }
}

TEST_CASE("a link to a file whose address has expired opens with a fresh one") {
  Window window;
  const std::string file = "https://cdn.discordapp.com/attachments/1/2/plan.pdf";
  window.open(file);
  CHECK(window.opened.empty());
  const auto fresh = json::object({{"original", file}, {"refreshed", file + "?ex=65d903de"}});  // by a wrong clock
  window.client.answer("/attachments/refresh-urls", json::object({{"refreshed_urls", json::list({fresh})}}));
  window.frames();
  CHECK(window.opened == std::vector{file + "?ex=65d903de"});
  const std::string other = "https://cdn.discordapp.com/attachments/1/3/plan.pdf";
  window.open(other);
  window.client.answer("/attachments/refresh-urls", std::unexpected(discord::http::ApiError({"refused"}, 400)));
  window.frames();
  CHECK(window.opened == std::vector{other});
}

TEST_CASE("links that users send each other lead to a place within the client") {
  Window window;
  app::App& app = window.client.app;
  const store::Snowflake channel{12}, guild = *store::guild_of(app.store(), channel);
  const std::string own = discord::server::base_url();
  window.open(fmt::format("{}/channels/{}/{}/7", own, guild.value, channel.value));
  CHECK(app::place(app).channel == channel);
  CHECK(window.opened.empty());
  window.open(own + "/invite/bread");
  CHECK(window.shows("Join a Server"));
  CHECK(window.opened.empty());
  window.client.screen.key(toolkit::Key::Escape);
  window.open("https://discord.com/users/1001");
  CHECK(window.shows("Pebble"));
  CHECK(window.opened.empty());
  for (const char* other : {"https://discord.com/channels/1/12", "https://discord.gg/bread"}) {
    window.open(other);  // the service itself, while signed in to another server
    CHECK(window.opened.size() == 1);
  }
  window.open(own + "/channels/1/2");  // this place isn't in the client
  CHECK(window.opened.size() == 1);
}

TEST_CASE("a double click on a link opens one page") {
  Window window;
  for (const size_t expected : {1, 0}) {
    window.open("https://discord.com/x");
    CHECK(window.opened.size() == expected);
  }
  window.client.screen.advance(0.5);
  window.open("https://discord.com/x");
  CHECK(window.opened.size() == 1);
}

TEST_CASE("a site is trusted when the box is ticked and the link is visited") {
  Window window;
  const auto& trusted = window.client.app.state<prefs::Privacy>().trusted_domains;
  window.open("https://example.org/");
  window.click("Visit Site");
  CHECK(std::exchange(window.opened, {}).size() == 1);
  for (const std::string_view answer : {"Go Back", "Visit Site"}) {
    CHECK(trusted.empty());
    window.open("https://example.org/" + std::string(900, 'a'));
    window.click("Trust example.org links from now on");
    window.save("link.png");
    window.click(answer);
  }
  CHECK(window.opened.size() == 1);
  CHECK(trusted == std::vector<std::string>{"example.org"});
  window.open("https://www.example.org/b");
  CHECK(window.opened.size() == 1);
}

TEST_CASE("AlwaysTrust spares the question, but opens no files") {
  Window window;
  auto& host = app::plugin_host(window.client.app) = plindor::load_plugins({}, plindor::registry());
  for (auto& entry : host.entries) entry.enabled = entry.plugin == &app::plugins::ALWAYS_TRUST;
  window.open("https://example.org/");
  CHECK(window.opened.size() == 1);
  window.open("file:///usr/bin/xterm");
  CHECK(window.opened.empty());
}

TEST_CASE("a spam warning comes again after 'Got it', but not once it is silenced") {
  namespace spam_guard = discord::spam_guard;
  Window window;
  const auto spam = [&] {
    spam_guard::forget();
    spam_guard::take_warnings();
    for (uint64_t channel = 1; channel <= 6; ++channel)
      spam_guard::check("/users/1/x", spam_guard::Snowflake{channel}, "buy my wonderful thing today");
    window.frames();
    return window.shows("Got it");
  };
  REQUIRE(spam());
  window.save("spam.png");
  window.click("Got it");
  CHECK_FALSE(window.shows("Got it"));
  REQUIRE(spam());
  window.click("Don't warn me about this again");
  CHECK_FALSE(spam());
  spam_guard::forget();
}
