/*
 * Checks the protocol and the clean-up of activities without a socket. Most checks run through
 * tables: each row is given as JSON text, and the result is compared as text too. That works
 * because to_text writes an object's keys in alphabetical order, so the expected texts must keep
 * to that order.
 */
#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "services/rpc/activities.h"
#include "services/rpc/protocol.h"

namespace rpc {
namespace {

// For JSON written in the tests: value() throws if it can't be parsed, and the test fails.
json::Value parsed(std::string_view text) {
  return json::parse(text).value();
}

}

TEST_CASE("rich presence: frames are taken whole, however they arrive, up to 64 KiB") {
  // The payload is JSON text, so its two quotes count: 65,534 + 2 = 65,536 bytes, exactly the
  // longest allowed.
  const std::string longest = to_bytes({Opcode::Ping, std::string(65'534, 'x')});
  std::string received = longest.substr(0, 100);
  CHECK_FALSE(take_frame(received).value());
  // The rest of the long frame arrives together with a second one: opcode 7, length 1 and the
  // payload "{". The count of 9 is needed because the bytes contain zeros, at which a plain C
  // string would end.
  received += longest.substr(100) + std::string("\7\0\0\0\1\0\0\0{", 9);
  CHECK(take_frame(received).value()->payload.text().size() == 65'534);
  // "{" alone isn't JSON, so the payload is null, but the frame has been taken and the buffer is
  // empty.
  CHECK(take_frame(received).value()->payload.is_null());
  CHECK(received.empty());

  // One more character makes 65,537 bytes. The header alone must be enough to refuse it.
  received = to_bytes({Opcode::Ping, std::string(65'535, 'x')}).substr(0, 8);
  CHECK_FALSE(take_frame(received));
}

TEST_CASE("rich presence: what each frame is answered with") {
  constexpr const char* INVALID = R"({"code":4000,"message":"Invalid Client ID"})";
  // An empty `answer` stands for no answer, and an empty `client_id` for a connection without a
  // handshake.
  const struct {
    const char* client_id;
    Opcode opcode;
    const char *payload, *answer;
    bool ends = false, sets_activity = false;
  } cases[] = {
      {"", Opcode::Handshake, R"({"v":1,"client_id":"42"})",
       R"({"cmd":"DISPATCH","data":{"config":{"api_endpoint":"//discord.com/api","cdn_host":"cdn.discordapp.com",)"
       R"("environment":"production"},"user":null,"v":1},"evt":"READY","nonce":null})"},
      {"", Opcode::Handshake, R"({"client_id":42})", INVALID, true},
      {"42", Opcode::Handshake, R"({"client_id":"42/../1"})", INVALID, true},
      {"", Opcode::Frame, R"({"cmd":"SET_ACTIVITY","args":{"activity":{}}})", "", true},
      {"42", Opcode::Close, "{}", "", true},
      {"", Opcode::Ping, "[1]", "[1]"},
      {"42", Opcode(7), "{}", ""},
      {"42", Opcode::Frame, R"({"cmd":"SUBSCRIBE","evt":"ACTIVITY_JOIN","nonce":3})",
       R"({"cmd":"SUBSCRIBE","data":{"evt":"ACTIVITY_JOIN"},"evt":null,"nonce":3})"},
      {"42", Opcode::Frame, R"({"cmd":"AUTHORIZE"})",
       R"({"cmd":"AUTHORIZE","data":{"code":1000,"message":"TalVerno only supports Rich Presence"},"evt":"ERROR","nonce":null})"},
      {"42", Opcode::Frame, R"({"cmd":"SET_ACTIVITY","args":{"activity":{"type":1,"application_id":"7"}},"nonce":"n"})",
       R"({"cmd":"SET_ACTIVITY","data":{"application_id":"42","type":0},"evt":null,"nonce":"n"})", false, true},
      {"42", Opcode::Frame, R"({"cmd":"SET_ACTIVITY","args":{"activity":[]}})",
       R"({"cmd":"SET_ACTIVITY","data":null,"evt":null,"nonce":null})", false, true},
  };
  for (const auto& row : cases) {
    CAPTURE(std::string(row.payload));
    // A copy for each row, since a handshake writes to it.
    std::string client_id = row.client_id;
    // The user is null here, as it is while nobody is signed in, hence "user":null in the READY
    // row.
    const Reaction reaction = react({row.opcode, parsed(row.payload)}, client_id, {});
    CHECK((reaction.answer ? to_text(reaction.answer->payload) : "") == row.answer);
    CHECK(reaction.ends == row.ends);
    CHECK(reaction.sets_activity == row.sets_activity);
  }
}

TEST_CASE("rich presence: only what the service knows of an activity is handed on") {
  // The rows cover, in order: fields that are dropped, the instance flag, seconds beside
  // milliseconds, times beyond 64 bits, values of the wrong type, images, a third button, and a
  // button without a link.
  const std::pair<const char*, const char*> cases[] = {
      {R"({"name":"Other","type":4,"flags":9,"metadata":{},"state":null,"instance":false})",
       R"({"instance":false,"type":0})"},
      {R"({"type":5,"instance":true})", R"({"flags":1,"instance":true,"type":5})"},
      {R"({"type":2.5,"timestamps":{"start":1.5,"end":1000000000000}})",
       R"({"timestamps":{"end":1000000000000,"start":1500},"type":0})"},
      {R"({"timestamps":{"start":-1e300,"end":1e300}})",
       R"({"timestamps":{"end":9223372036854775807,"start":-9223372036854775808},"type":0})"},
      {R"({"timestamps":{"start":"1"},"assets":{"large_image":"unknown","small_text":1,"other":"x"}})",
       R"({"type":0})"},
      {R"({"assets":{"large_image":"logo","small_image":"mp:a"}})",
       R"({"assets":{"large_image":"7","small_image":"mp:a"},"type":0})"},
      {R"({"buttons":[{"label":"a","url":"1"},{"label":"b","url":"2"},{"label":"c","url":"3"}]})",
       R"({"buttons":["a","b"],"metadata":{"button_urls":["1","2"]},"type":0})"},
      {R"({"buttons":[{"label":"a","url":"1"},{"label":"b"}]})", R"({"type":0})"},
  };
  for (const auto& [given, expected] : cases) {
    // The table knows "logo" only, so "unknown" is left out, while "mp:a" passes without it.
    json::Value made = normalise_activity("42", "Soup", parsed(given), {{"logo", "7"}});
    CHECK(made["name"].text() == "Soup");
    // The name and the id are the same in every row, so they are taken out before the comparison.
    made.remove("name");
    made.remove("application_id");
    CHECK(to_text(made) == expected);
  }
}

}
