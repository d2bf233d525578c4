#include <doctest/doctest.h>
#include <fmt/format.h>
#include <zlib.h>

#include "base/json/parse.h"
#include "discord/gateway/protocol.h"

using namespace std::chrono_literals;
using namespace discord::gateway;

TEST_CASE("an envelope is read whatever the order of its keys, and broken ones are told") {
  const auto envelope = read_envelope(R"({"d": {"a": [1, "}"]}, "t": "READY", "new": [{}], "s": 7, "op": 0})");
  REQUIRE(envelope);
  CHECK(envelope->d == R"({"a": [1, "}"]})");
  CHECK(envelope->t == "READY");
  CHECK(envelope->s == 7);
  CHECK(envelope->op == 0);
  for (const char* broken :
       {"", "[]", "{}", R"({"op": 1)", R"({"op": 1} x)", R"({"op": "1"})", "{\"op\": 1, \"t\": \"\xFF\"}"})
    CHECK_FALSE(read_envelope(broken));
}

TEST_CASE("a compressed stream may be cut into messages anywhere") {
  z_stream packer{};
  deflateInit(&packer, 9);
  std::string packed(100'000, '\0');
  packer.next_out = reinterpret_cast<Bytef*>(packed.data());
  packer.avail_out = uInt(packed.size());
  std::vector<size_t> ends;
  const std::string payloads[] = {"{\"op\": 10}", std::string(50'000, 'x'), "{\"op\": 11}"};
  for (const std::string& payload : payloads) {
    packer.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(payload.data()));
    packer.avail_in = uInt(payload.size());
    deflate(&packer, Z_SYNC_FLUSH);
    ends.push_back(packed.size() - packer.avail_out);
  }
  deflateEnd(&packer);

  ZlibStream stream;
  std::vector<std::string> read;
  for (size_t i = 0; i < ends.back(); ++i) {
    const auto payload = stream.feed(std::string_view(packed).substr(i, 1));
    REQUIRE(payload);
    if (*payload) read.push_back(**payload);
  }
  REQUIRE(read.size() == 3);
  for (size_t i = 0; i < 3; ++i) CHECK(read[i] == payloads[i]);

  ZlibStream broken;
  packed[0] ^= 0x40;
  CHECK_FALSE(broken.feed(std::string_view(packed).substr(0, ends[0])));
}

TEST_CASE("pauses grow to a minute, and commands keep to what the service allows") {
  CHECK(reconnect_pause(0, 0.5) == 0ms);
  CHECK(reconnect_pause(1, 0.5) == 1s);
  CHECK(reconnect_pause(6, 0.5) == 32s);
  CHECK(reconnect_pause(7, 0) == 45s);
  CHECK(reconnect_pause(4'000'000'000, 0.5) == 60s);

  CommandWindow window;
  const auto now = std::chrono::steady_clock::now();
  for (int i = 0; i < 5; ++i) CHECK(window.wait_before_presence(now) == 0ms);
  CHECK(window.wait_before_presence(now + 5s) == 15s);
  for (int i = 0; i < 95; ++i) CHECK(window.wait_before(Line::Actions, now) == 0ms);
  CHECK(window.wait_before(Line::Actions, now + 1s) == 59s);
  CHECK(window.wait_before_heartbeat(now + 1s) == 0ms);
  CHECK(window.wait_before(Line::Actions, now + 60s) == 0ms);

  for (int i = 0; i < 4; ++i) CHECK(window.wait_before_question(now) == 0ms);
  CHECK(window.wait_before_question(now + 1s) == 4s);
  CHECK(window.wait_before_question(now + 5s) == 0ms);
}

TEST_CASE("whatever is asked, there is room for what somebody does") {
  const auto start = std::chrono::steady_clock::now();
  CommandWindow window;
  for (int i = 0; i < 10; ++i) CHECK(window.wait_before(Line::Subscriptions, start) == 0ms);
  CHECK(window.wait_before(Line::Subscriptions, start + 400ms) == 600ms);
  for (int i = 0; i < 10; ++i) CHECK(window.wait_before(Line::Details, start) == 0ms);
  CHECK(window.wait_before(Line::Details, start + 400ms) == 1600ms);
  int searches = 0;
  while (window.wait_before(Line::Searches, start) == 0ms) ++searches;
  CHECK(searches == 60);
  for (int i = 0; i < 20; ++i) CHECK(window.wait_before(Line::Actions, start) == 0ms);
}

TEST_CASE("subscriptions that wait join, but a member list that was given up is asked for anew") {
  const auto about = [](std::string_view guild, std::string_view wishes) {
    return *json::parse(fmt::format(R"({{"op":37,"d":{{"subscriptions":{{"{}":{}}}}}}})", guild, wishes));
  };
  json::Value waiting = about("1", R"({"channels":{"10":[[0,99]]},"typing":true})");
  CHECK(join(waiting, about("1", R"({"threads":true})")));
  CHECK(join(waiting, about("2", R"({"channels":{"20":[[0,99]]}})")));
  CHECK(join(waiting, about("2", R"({"channels":{"21":[[0,99]]}})")));
  CHECK(to_text(waiting["d"]["subscriptions"]) ==
        R"({"1":{"channels":{"10":[[0,99]]},"threads":true,"typing":true},"2":{"channels":{"21":[[0,99]]}}})");
  CHECK(join(waiting, about("2", R"({"channels":{}})")));
  CHECK_FALSE(join(waiting, about("2", R"({"channels":{"21":[[0,99]]}})")));
  int joined = 0;
  while (joined < 50 && join(waiting, about(std::to_string(100 + joined), R"({"typing":true})"))) ++joined;
  CHECK(joined == 13);
}

TEST_CASE("questions about people that wait join, up to as many as one may ask for") {
  const auto ask = [](std::string_view rest) {
    return *json::parse(fmt::format(R"({{"op":8,"d":{{"guild_id":"1",{}}}}})", rest));
  };
  json::Value people = ask(R"("user_ids":["10"])"), search = ask(R"("query":"a")");
  CHECK(join(people, ask(R"("user_ids":["11","12"])")));
  CHECK(to_text(people["d"]) == R"({"guild_id":"1","user_ids":["10","11","12"]})");
  CHECK_FALSE(join(people, *json::parse(R"({"op":8,"d":{"guild_id":"2","user_ids":["13"]}})")));
  int joined = 0;
  while (joined < 200 && join(people, ask(R"("user_ids":["14"])"))) ++joined;
  CHECK(joined == 97);
  CHECK(join(search, ask(R"("query":"al")")));
  CHECK(search["d"]["query"].text() == "al");
}
