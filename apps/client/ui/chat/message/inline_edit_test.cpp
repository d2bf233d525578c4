#include <doctest/doctest.h>

#include "discord/testing/edits.h"
#include "testing/signed_in.h"
#include "toolkit/input.h"

namespace {

using namespace discord::testing;
using json::list, json::object, toolkit::Key;

TEST_CASE("inline editing: a picture may lose its words, and \":smile:\" becomes one") {
  testing::Server server;
  const json::Value picture = object({{"id", "5002"},
                                      {"filename", "cat.png"},
                                      {"size", 4000},
                                      {"url", "https://cdn.example/cat.png"},
                                      {"proxy_url", "https://media.example/cat.png"}});
  post_message(server.world, server.channel(GENERAL), server.person("ana"),
               object({{"content", "cat"}, {"attachments", list({picture})}}));
  testing::SignedIn ana{server, "ana"};
  server.settle();
  ana.key(Key::ArrowUp);
  for (int i = 0; i < 3; ++i) ana.key(Key::Backspace);
  std::string_view text;
  SUBCASE("none") {}
  SUBCASE("an emoji") {
    for (const char* letters : {":octopus", ":"}) ana.type(letters);
    text = "🐙";
  }
  ana.key(Key::Enter);
  CHECK(server.channel(GENERAL).messages.back()["content"].text() == text);
  CHECK_FALSE(ana.shows("Delete Message"));
}

}
