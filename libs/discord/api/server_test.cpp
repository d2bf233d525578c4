#include <doctest/doctest.h>

#include "discord/api/reqlog.h"
#include "discord/api/server.h"

using namespace discord;

TEST_CASE("a login goes in the clear only to this machine, and to its own network if one asks for that") {
  const std::string before = server::base_url();
  const struct {
    std::string_view typed, stored;  // empty: refused
  } CASES[] = {
      {" chat.example.org// ", "https://chat.example.org"},
      {"https://chat.example.org", "https://chat.example.org"},
      {"http://chat.example.org", ""},
      {"127.0.0.1:8787", "http://127.0.0.1:8787"},
      {"http://127.0.0.1:8787/", "http://127.0.0.1:8787"},
      {"localhost:8787", "http://localhost:8787"},
      {"192.168.1.5:8787", "https://192.168.1.5:8787"},
      {"http://192.168.1.5", "http://192.168.1.5"},
      {"http://172.32.0.1", ""},
      {"http://127.0.0.1.example.org", ""},
      {"http://localhost@example.org", ""},
      {"discord.com", "https://discord.com"},
      {"https://canary.discord.com/channels/1/12", "https://discord.com"},
      {"https://notdiscord.com", "https://notdiscord.com"},
  };
  for (const auto& [typed, stored] : CASES) {
    CAPTURE(typed);
    server::set_base_url(server::DEFAULT_ADDRESS);
    CHECK(server::set_base_url(typed) == !stored.empty());
    CHECK(server::base_url() == (stored.empty() ? server::DEFAULT_ADDRESS : stored));
  }
  server::set_base_url("https://chat.example.org");
  CHECK(server::media_url("https://cdn.discordapp.com/icons/1/a.png") == "https://chat.example.org/cdn/icons/1/a.png");
  CHECK(server::media_url("https://example.org/a.png") == "https://example.org/a.png");
  server::set_base_url("discord.com");
  CHECK(server::media_url("https://cdn.discordapp.com/icons/1/a.png") == "https://cdn.discordapp.com/icons/1/a.png");
  server::set_base_url(before);
}

TEST_CASE("the request log counts the last minute, and nothing while it is off") {
  using namespace std::chrono_literals;
  CHECK(reqlog::begin(http::Method::Get, "https://x.org/a", 0ms) == 0);
  reqlog::set_recording(true);
  const uint64_t number = reqlog::begin(http::Method::Get, "https://x.org/a?token=1", 60ms);
  reqlog::record_request("GET", "https://x.org/b.png", std::chrono::steady_clock::now(), 200, 5, {});
  reqlog::finish(number, 429, 12);
  reqlog::set_recording(false);
  reqlog::read([&](const std::deque<reqlog::LogEntry>& entries) {
    REQUIRE(entries.size() == 2);
    CHECK(entries[0].address == "x.org/a");
    CHECK(entries[0].status == 429);
    const reqlog::RequestLogMinute minute = reqlog::minute_stats(entries);
    CHECK(minute.finished_total == 1);
    CHECK(minute.one_step_total == 1);
    CHECK(minute.rate_limited == 1);
    CHECK(minute.waited == 1);
  });
  reqlog::clear();
}
