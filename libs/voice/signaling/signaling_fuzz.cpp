#include <cstdlib>

#include <fmt/format.h>

#include "base/log.h"
#include "base/text/strings.h"
#include "voice/e2ee/proposals.h"
#include "voice/mls/delivery.h"
#include "voice/mls/wire.h"
#include "voice/signaling/endpoint.h"
#include "voice/testing/scripted_connection.h"

namespace {

using namespace voice;

const mls::SigningKey SERVER_KEY = mls::SigningKey::generate();

// Random bytes never make a group. These are true messages, which come in any order.
struct Server : testing::ScriptedConnection {
  using ScriptedConnection::ScriptedConnection;

  void propose(UserId user) {
    e2ee::Session newcomer(user, GROUP, std::make_shared<const mls::SigningKey>(mls::SigningKey::generate()));
    const auto proposal = mls::propose_add(SERVER_KEY, {mls::encode(GROUP), epoch}, newcomer.key_package());
    say(11, fmt::format(R"({{"user_ids": ["{}"]}})", user));
    say_binary(27, e2ee::append_proposals(proposal.message));
  }

  void announce_last_commit(uint16_t transition) {
    const auto answers = said_binary(28);
    if (answers.empty()) return;
    const mls::CommitFacts commit = mls::read_commit(answers.back()).value();
    epoch = commit.group.epoch + 1;
    say_binary(29, mls::encode(transition) + answers.back().substr(0, commit.size));
  }

  void take_true_step(uint8_t choice) {
    const int kind = choice % 6, number = choice / 6 % 4;
    const std::string fields = fmt::format(
        R"({{"protocol_version": 1, "epoch": 1, "transition_id": {}, "user_id": "{}"}})", number, 2 + number);
    constexpr int OPS[] = {13, 21, 22, 24};
    if (kind == 4) return propose(2 + number);
    if (kind == 5) return announce_last_commit(number);
    if (OPS[kind] == 24) epoch = 0;
    say(OPS[kind], fields);
  }

  uint64_t epoch = 0;
};

}

// The first byte chooses the role and how far the connection has come. Then a step in each line: its first byte is the
// op, and the rest the payload. Whatever comes, sound never leaves in the clear.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  if (size == 0) return 0;
  log::set_max_level(log::Level::Error);
  const std::string_view lines(reinterpret_cast<const char*>(bytes + 1), size - 1);
  (void)signaling::parse_voice_endpoint(lines, "http://a");

  Server server(Role(bytes[0] % 3));
  if (bytes[0] & 4) server.set_up();
  if (bytes[0] & 8) server.say_binary(25, mls::external_sender(SERVER_KEY));
  for (const std::string_view line : text::split(lines, '\n')) {
    const int op = line.empty() ? 0 : line[0] & 31;
    if (op == 0)
      server.run(std::chrono::seconds(1));
    else if (op == 1)
      server.answer_discovery();
    else if (op == 3)
      server.connection->receive_signal({std::string(line.substr(1)), bool(line[0] & 32)}, server.now);
    else if (op == 7)
      server.connection->socket_closed({}), server.connection->socket_opened(server.now);
    else if (op >= 16 && op <= 20)  // a server doesn't use these
      for (const char choice : line.substr(1, 8)) server.take_true_step(choice);
    else
      op < 25 ? server.say(op, line.substr(1)) : server.say_binary(op, line.substr(1));

    constexpr std::string_view SOUND = "a frame of sound";
    if (server.connection->encrypt(Media::Audio, SOUND).value_or("").contains(SOUND)) std::abort();
  }
  return 0;
}
