#include <doctest/doctest.h>
#include <fmt/format.h>

#include "voice/mls/delivery.h"
#include "voice/testing/scripted_connection.h"
#include "voice/transport/wire.h"

using namespace voice;
using namespace std::chrono_literals;

namespace {

constexpr UserId FRIEND = 2;

// The test plays the server, and the one other member who reads what we send.
struct Group : testing::ScriptedConnection {
  explicit Group(Role role = Role::Call) : ScriptedConnection(role) {
    set_up();
    say_binary(25, mls::external_sender(server_key));
    append_u32(at.id, 0);
    append_u32(at.id, GROUP);
  }

  e2ee::Session newcomer(UserId user) {
    e2ee::Session session(user, GROUP, std::make_shared<const mls::SigningKey>(mls::SigningKey::generate()));
    REQUIRE(session.set_external_sender(mls::external_sender(server_key)));
    say(11, fmt::format(R"({{"user_ids": ["{}"]}})", user));
    return session;
  }

  std::string proposal_to_add(e2ee::Session& session) {
    const std::string message = mls::propose_add(server_key, at, session.key_package()).message;
    std::string proposals(1, '\0');
    append_u16(proposals, 0x4000 | message.size());
    return proposals + message;
  }

  // We commit the proposal, and the server announces that. Returns the welcome.
  std::string add(e2ee::Session& session, uint16_t transition) {
    const std::string proposals = proposal_to_add(session);
    say_binary(27, proposals);
    const std::string answer = said_binary(28).back();
    const std::string commit = answer.substr(0, mls::read_commit(answer).value().size);
    if (other_follows && at.epoch > 0) {
      REQUIRE(other->take_proposals(proposals, everybody));
      REQUIRE(other->take_commit(commit, everybody, now));
    }
    ++at.epoch;
    announcement.clear();
    append_u16(announcement, transition);
    say_binary(29, announcement += commit);
    return answer.substr(commit.size());
  }

  void found() {
    other = newcomer(FRIEND);
    REQUIRE(other->take_welcome(add(*other, 0), everybody, now));
  }

  void add(UserId user, uint16_t transition) {
    auto session = newcomer(user);
    add(session, transition);
  }

  void execute(int transition) { say(22, fmt::format(R"({{"transition_id": {}}})", transition)); }

  bool is_understood() {
    const auto frame = connection->encrypt(Media::Audio, "a frame of sound");
    return frame && *frame != "a frame of sound" && other->decrypt(OWN, *frame, now).value_or("") == "a frame of sound";
  }

  const mls::SigningKey server_key = mls::SigningKey::generate();
  const e2ee::Users everybody{1, 2, 3, 4};
  mls::GroupAt at;
  std::optional<e2ee::Session> other;
  bool other_follows = true;
  std::string announcement;  // the last op 29
};

}

TEST_CASE("keys: the first in a room waits alone, is secured with the second, and is alone again") {
  Group call;
  call.run(480ms);
  CHECK(call.track->flows.empty());
  call.run(100s);
  CHECK_FALSE(call.connection->encrypt(Media::Audio, "a frame of sound"));

  call.found();
  call.run(TICK);
  CHECK(call.is_understood());
  CHECK(call.said(23).empty());

  call.say(13, R"({"user_id": "2"})");
  call.say(24, R"({"protocol_version": 1, "epoch": 1})");
  call.say(21, R"({"protocol_version": 1, "transition_id": 0})");
  call.run(100s);
  CHECK(call.said_binary(26).size() == 2);
  CHECK_FALSE(call.connection->encrypt(Media::Audio, "a frame of sound"));
  CHECK(call.told() ==
        "connecting, discovering, securing, waiting for a peer, connected, +2, securing, -2, waiting for a peer");
  CHECK(call.ended() == "");
}

TEST_CASE("keys: we send with the old ones until the transition is executed") {
  Group call;
  call.found();
  call.other_follows = false;
  call.add(3, 1);
  CHECK(call.said(23).at(0)["transition_id"].integer() == 1);
  CHECK(call.track->flows.back() == Flow::Changing);
  CHECK(call.is_understood());

  call.execute(1);
  CHECK(call.track->flows.back() == Flow::Flowing);
  CHECK_FALSE(call.is_understood());
}

TEST_CASE("keys: who was said to have left is told of for as long as they have those that we send with") {
  Group call;
  const auto holders = [&] {
    std::vector<UserId> last;
    for (const VoiceEvent& event : call.events)
      if (const auto* told = std::get_if<KeyHolders>(&event)) last = told->users;
    return last;
  };
  call.found();
  call.add(3, 1);
  CHECK(holders() == std::vector<UserId>{1, 2});
  call.execute(1);
  call.say(13, R"({"user_id": "3"})");
  CHECK(holders() == std::vector<UserId>{1, 2, 3});
  call.say(24, R"({"protocol_version": 1, "epoch": 1})");
  CHECK(holders().empty());
}

TEST_CASE("keys: transitions that overlap are executed one by one, and never backwards") {
  Group call;
  call.found();
  call.add(3, 1);
  call.add(4, 2);
  SUBCASE("in order") {
    call.execute(1);
    CHECK(call.track->flows.back() == Flow::Changing);
    CHECK(call.is_understood());
    call.execute(2);
  }
  SUBCASE("the later first") {
    call.execute(2);
    call.execute(1);
  }
  CHECK(call.track->flows.back() == Flow::Flowing);
  call.run(11s);  // the others have forgotten all but the newest keys
  CHECK(call.is_understood());
  CHECK(call.ended() == "");
}

TEST_CASE("keys: when a member leaves a call goes on, and a stream waits for new keys") {
  for (const Role role : {Role::Call, Role::Stream}) {
    Group group(role);
    group.found();
    group.add(3, 1);
    group.execute(1);
    group.say(13, R"({"user_id": "3"})");
    CHECK(group.is_understood() == (role == Role::Call));
    group.run(31s);
    CHECK(group.ended().empty() == (role == Role::Call));
  }
}

TEST_CASE("keys: three unusable commits are reported and recovered from; the fourth ends the call") {
  Group call;
  call.found();
  for (int refused = 1; refused <= 4; ++refused) {
    CHECK(call.ended() == "");
    call.say_binary(29, std::string("\1\2junk"));
    call.execute(258);
    CHECK(call.said(31).size() == refused);
    CHECK_FALSE(call.connection->encrypt(Media::Audio, "a frame of sound"));
  }
  CHECK(call.said(31).back()["transition_id"].integer() == 258);
  CHECK(call.said_binary(26).size() == 4);
  CHECK(call.ended() == "DAVE recovery limit reached; rejoin the call");
}

TEST_CASE("keys: commits that were on their way when we refused one cost no further recovery") {
  Group call;
  call.found();
  call.add(3, 1);
  call.say_binary(29, std::string("\1\2junk"));
  for (int late = 0; late < 5; ++late) call.say_binary(29, call.announcement);
  CHECK(call.said(31).size() == 1);
  CHECK(call.ended() == "");
}

TEST_CASE("keys: a resume repeats only the key package and the commit whose secrets we still have") {
  Group call;
  call.say(24, R"({"protocol_version": 1, "epoch": 1})");
  for (const UserId user : {2, 3}) {
    auto session = call.newcomer(user);
    call.say_binary(27, call.proposal_to_add(session));
  }
  const std::string package = call.said_binary(26).at(1), commit = call.said_binary(28).at(1);
  call.connection->socket_closed({});
  call.signals.clear();
  call.connection->socket_opened(call.now);
  CHECK(call.said_binary(26) == std::vector{package});
  CHECK(call.said_binary(28) == std::vector{commit});
}

TEST_CASE("keys: a server can't slip in somebody whom it hasn't announced") {
  Group call;
  call.found();
  e2ee::Session spy(66, Group::GROUP, std::make_shared<const mls::SigningKey>(mls::SigningKey::generate()));
  call.say_binary(27, call.proposal_to_add(spy));
  CHECK(call.ended() == "DAVE proposal validation failed");
  CHECK(call.said_binary(28).size() == 1);
}
