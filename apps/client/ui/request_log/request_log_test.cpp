#include <doctest/doctest.h>

#include "local/prefs/experiments.h"
#include "testing/client.h"
#include "ui/request_log/request_list.h"
#include "ui/request_log/window.h"

namespace reqlog = discord::reqlog;

TEST_CASE("request log: it is filtered by part of the address, or by the whole method or status") {
  const reqlog::LogEntry entry{.number = 7, .method = "GET", .address = "/users/@me/Notes", .status = 404};
  const std::pair<const char*, bool> WORDS[] = {{"", true},   {" notes ", true}, {"get", true},
                                                {"g", false}, {"404", true},     {"40", false}};
  for (const auto& [words, fits] : WORDS) {
    CAPTURE(words);
    CHECK(ui::request_log::passes({.text = words}, entry) == fits);
  }
  CHECK_FALSE(ui::request_log::passes({.latest = 6}, entry));
  CHECK_FALSE(ui::request_log::passes({.api = false}, entry));
}

TEST_CASE("request log: the window shows what was asked") {
  testing::Client client;
  client.app.state<prefs::Advanced>().experiments.request_log = true;
  reqlog::set_recording(true);
  reqlog::finish(reqlog::begin(discord::http::Method::Get, "/users/@me", {}), 200, 12);
  ui::request_log::show(client.app, true);
  client.screen.frames(3, [&](toolkit::Context& ctx) { ui::request_log::draw(client.app, ctx); });
  CHECK(client.screen.painted("/users/@me"));
  reqlog::set_recording(false);
}
