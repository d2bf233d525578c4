#include <doctest/doctest.h>

#include "app/pages.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "store/channels.h"
#include "testing/signed_in.h"

namespace {

using discord::model::Snowflake, discord::testing::is_closed_for, discord::testing::post_message;

// finn shares no server with ana.
struct Scene {
  testing::Server server;
  testing::SignedIn ana{server, "ana"};
  Snowflake id;

  Scene() {
    const json::Value people = json::object({{"recipients", json::list({server.person("ana").id})}});
    id = discord::testing::id_of(server.ask("finn", "POST", "/users/@me/channels", people).body["id"]);
    write("We met at the market");
    ana.click("Direct Messages");
    ana.click("Message Requests");
    CHECK(ana.shows("We met at the market"));
  }
  void write(const char* text) {
    post_message(server.world, server.channel(id), server.person("finn"), json::object({{"content", text}}));
  }
  void ask_about_last(std::string method, const json::Value& body = {}) {
    const std::string last(server.channel(id).messages.back()["id"].text());
    server.ask("finn", std::move(method), "/channels/" + to_string(id) + "/messages/" + last, body);
  }
};

TEST_CASE("message requests: the last line shows, and one is gone only when the service has taken the answer") {
  Scene scene;
  auto& [server, ana, id] = scene;
  scene.write("Call me");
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

TEST_CASE("message requests: a stranger's pictures and links wait until one accepts") {
  Scene scene;
  auto& [server, ana, id] = scene;
  const json::Value picture = json::object({{"id", "77"},
                                            {"filename", "loaf.png"},
                                            {"size", 1000},
                                            {"url", "https://cdn.example/loaf.png"},
                                            {"proxy_url", "https://cdn.example/loaf.png"},
                                            {"content_type", "image/png"},
                                            {"width", 300},
                                            {"height", 200}});
  post_message(server.world, server.channel(id), server.person("finn"),
               json::object({{"content", "see https://bread.example"}, {"attachments", json::list({picture})}}));
  const auto shows = [&](bool is_accepted) {
    const toolkit::WidgetNode* address = ana.screen.find("https://bread.example");
    CHECK((address && address->kind == toolkit::WidgetNode::Link) == is_accepted);
    CHECK(ana.shows("1 attachment") != is_accepted);
    const auto asked = ana.screen.image_requests();
    CHECK(std::ranges::any_of(asked, [](const auto& one) { return one.contains("loaf.png"); }) == is_accepted);
  };
  ana.click("finn");
  shows(false);
  ana.click("Accept DM");
  shows(true);
}

TEST_CASE("message requests: the last line is the server's, also after what was deleted or edited") {
  const std::pair<const char*, void (*)(Scene&)> CASES[] = {
      {"deleted", [](Scene& scene) { scene.ask_about_last("DELETE"); }},
      {"edited",
       [](Scene& scene) { scene.ask_about_last("PATCH", json::object({{"content", "We met at the market once"}})); }},
      {"deleted while the session was lost",
       [](Scene& scene) {
         scene.server.channel(scene.id).messages.pop_back();
         scene.server.gateway.forget();
         scene.server.gateway.drop({});
       }},
      {"deleted before the answer that names it arrives",
       [](Scene& scene) {
         scene.ask_about_last("DELETE");
         scene.server.weather = [](const auto&) { return discord::testing::Fate::LateAnswer; };
         scene.write("Call me");
         scene.server.settle();
         scene.server.weather = {};
         scene.ask_about_last("DELETE");
         scene.server.settle();
         scene.server.release();
       }},
      {"not read the first time",
       [](Scene& scene) {
         scene.server.fault("/users/@me/message-requests", {.status = 500});
         scene.write("We met at the market once");
         scene.server.settle();
         app::gateway_returned(scene.ana.app);
       }},
  };
  for (const auto& [name, change] : CASES) {
    INFO(std::string(name));
    Scene scene;
    scene.write("Call me");
    CHECK(scene.ana.shows("Call me"));
    change(scene);
    CHECK(scene.server.until([&] { return !scene.ana.shows("Call me"); }));
    CHECK(scene.ana.shows("We met at the market"));
  }
}

}
