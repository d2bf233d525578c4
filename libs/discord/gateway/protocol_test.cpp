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
  CHECK(pause_before(0, 0.5) == 0ms);
  CHECK(pause_before(1, 0.5) == 1s);
  CHECK(pause_before(6, 0.5) == 32s);
  CHECK(pause_before(7, 0) == 45s);
  CHECK(pause_before(4'000'000'000, 0.5) == 60s);

  CommandWindow window;
  const auto now = std::chrono::steady_clock::now();
  for (int i = 0; i < 5; ++i) CHECK(window.wait_before(OP_PRESENCE, now) == 0ms);
  CHECK(window.wait_before(OP_PRESENCE, now + 5s) == 15s);
  for (int i = 0; i < 95; ++i) CHECK(window.wait_before(8, now) == 0ms);
  CHECK(window.wait_before(8, now + 1s) == 59s);
  CHECK(window.wait_before(OP_HEARTBEAT, now + 1s) == 0ms);
  CHECK(window.wait_before(8, now + 60s) == 0ms);

  for (int i = 0; i < 4; ++i) CHECK(window.wait_before_question(now) == 0ms);
  CHECK(window.wait_before_question(now + 1s) == 4s);
  CHECK(window.wait_before_question(now + 5s) == 0ms);

  CommandWindow hurried;
  for (int i = 0; i < 10; ++i) CHECK(hurried.wait_before(OP_SUBSCRIBE, now) == 0ms);
  CHECK(hurried.wait_before(OP_SUBSCRIBE, now + 400ms) == 600ms);
  CHECK(hurried.wait_before(4, now + 400ms) == 0ms);
}

TEST_CASE("subscriptions that wait join, but a member list that was given up is asked for anew") {
  const auto about = [](std::string_view guild, std::string_view wishes) {
    return *json::parse(fmt::format(R"({{"op":37,"d":{{"subscriptions":{{"{}":{}}}}}}})", guild, wishes));
  };
  json::Value waiting = about("1", R"({"channels":{"10":[[0,99]]},"typing":true})");
  CHECK(join_subscriptions(waiting, about("1", R"({"threads":true})")));
  CHECK(join_subscriptions(waiting, about("2", R"({"channels":{"20":[[0,99]]}})")));
  CHECK(join_subscriptions(waiting, about("2", R"({"channels":{"21":[[0,99]]}})")));
  CHECK(to_text(waiting["d"]["subscriptions"]) ==
        R"({"1":{"channels":{"10":[[0,99]]},"threads":true,"typing":true},"2":{"channels":{"21":[[0,99]]}}})");
  CHECK(join_subscriptions(waiting, about("2", R"({"channels":{}})")));
  CHECK_FALSE(join_subscriptions(waiting, about("2", R"({"channels":{"21":[[0,99]]}})")));
  int joined = 0;
  while (joined < 50 && join_subscriptions(waiting, about(std::to_string(100 + joined), R"({"typing":true})")))
    ++joined;
  CHECK(joined == 13);
}
