#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "store/channels.h"
#include "testing/signed_in.h"
#include "ui/message_requests/message_requests.h"

namespace {

using discord::testing::is_closed_for, discord::testing::post_message;

// finn shares no server with ana.
TEST_CASE("message requests: the last line shows, and one is gone only when the service has taken the answer") {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  const auto opened = server.ask("finn", "POST", "/users/@me/channels",
                                 json::object({{"recipients", json::list({server.person("ana").id})}}));
  const auto id = discord::testing::id_of(opened.body["id"]);
  const auto write = [&](const char* text) {
    post_message(server.world, server.channel(id), server.person("finn"), json::object({{"content", text}}));
  };
  write("We met at the market");
  ana.app.later(ui::message_requests::open_message_requests);
  CHECK(ana.shows("We met at the market"));
  write("Call me");
  CHECK(ana.shows("Call me"));

  const std::string path = "/channels/" + to_string(id) + "/recipients/@me";
  server.fault(path, {.status = 403, .code = 50013});
  ana.click("Decline");
  CHECK(ana.shows("Call me"));

  server.fault(path, {.status = 502});
  ana.click("Decline");
  CHECK(ana.shows("There are no pending message requests."));
  CHECK(server.until([&] { return is_closed_for(server.channel(id), server.person("ana").id); }));
  CHECK(ana.shows("There are no pending message requests."));
}

}
