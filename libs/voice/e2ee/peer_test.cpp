/*
 * Runs a group in which one member is a child process on ts-mls, and checks that both sides agree.
 * Outsider::ask() sends a command line over a socket and waits for one line of hex. The test
 * founds the group, then for each change passes the proposals around, lets one side's commit win,
 * and compares media keys by opening a frame with the outsider's secret.
 */
#include <filesystem>

#include <doctest/doctest.h>
#include <spawn.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "voice/e2ee/circle_test.h"
#include "voice/e2ee/decryptor.h"
#include "voice/mls/vectors_test.h"

namespace voice::e2ee {
namespace {

// A member that runs on another implementation of MLS, as a child process: the proof of what we send.
class Outsider {
 public:
  Outsider() {
    const auto build = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
    std::string node = "node", script = build.parent_path() / "libs/voice/e2ee/peer_test.mjs",
                modules = build / "npm-tests/node_modules";
    char* const arguments[] = {node.data(), script.data(), modules.data(), nullptr};
    int ends[2];
    // Close-on-exec keeps both ends out of the child, except for the copies that dup2 makes as its
    // stdin and stdout.
    REQUIRE(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) == 0);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const int stream : {STDIN_FILENO, STDOUT_FILENO}) posix_spawn_file_actions_adddup2(&actions, ends[1], stream);
    REQUIRE(posix_spawnp(&process_, "node", &actions, nullptr, arguments, environ) == 0);
    posix_spawn_file_actions_destroy(&actions);
    // If we still held the child's end, read() in ask() would block instead of returning 0 when
    // the child died.
    close(ends[1]);
    socket_ = ends[0];
  }
  ~Outsider() {
    // Must come before the wait: it ends the child's input.
    close(socket_);
    waitpid(process_, nullptr, 0);
  }

  std::string ask(const std::string& command, std::string_view argument = {}) {
    const std::string line = command + ' ' + mls::to_hex(argument) + '\n';
    // MSG_NOSIGNAL turns a dead child into a failed check, not a SIGPIPE that kills the test
    // program.
    REQUIRE(send(socket_, line.data(), line.size(), MSG_NOSIGNAL) == ssize_t(line.size()));
    std::string answer;
    for (char block[4096]; !answer.ends_with('\n');) {
      const ssize_t size = read(socket_, block, sizeof block);
      REQUIRE_MESSAGE(size > 0, "ts-mls refused at ", command);
      answer.append(block, size);
    }
    return mls::from_hex(answer);
  }

 private:
  pid_t process_ = 0;
  int socket_ = -1;
};

}

TEST_CASE("e2ee: we hold a group with ts-mls, each side committing in turn") {
  constexpr UserId OUTSIDER = 1000;
  Outsider outsider;
  Circle circle;
  circle.users.insert(OUTSIDER);
  const auto first = mls::propose_add(circle.server, circle.at(), outsider.ask("key_package", mls::encode(OUTSIDER)));
  const Commit founding = circle[1].take_proposals(append_proposals(first.message), circle.users).value().value();
  circle[1].send_with(circle[1].take_commit(founding.commit, circle.users).value());
  REQUIRE(outsider.ask("join", founding.welcome) == circle[1].epoch_authenticator());

  // The users who join and those who leave. Each takes the leftmost blank leaf, so the leaves are known.
  const struct {
    std::vector<UserId> come;
    // User and leaf. Once 1 has left leaf 0, user 7 takes that leaf, and 8 and 9 take leaves 6 and
    // 7, hence {9, 7} at the end.
    std::vector<std::pair<UserId, uint32_t>> go;
  } EPOCHS[] = {{.come = {2, 3, 4}}, {.come = {5}},  {.come = {6}, .go = {{3, 3}}}, {.go = {{1, 0}}},
                {.come = {7, 8, 9}}, {.come = {10}}, {.go = {{10, 8}, {2, 2}}},     {.come = {11}, .go = {{9, 7}}}};
  for (const auto& [come, go] : EPOCHS) {
    ++circle.epoch;
    CAPTURE(circle.epoch);
    std::vector<mls::SignedProposal> proposals;
    for (const auto [user, leaf] : go) {
      // A removed member can't follow the commit that removes it.
      circle.sessions.erase(user);
      proposals.push_back(mls::propose_remove(circle.server, circle.at(), leaf));
    }
    for (const UserId user : come) proposals.push_back(circle.add(user));

    Commit won;
    for (const auto& proposal : proposals) {
      outsider.ask("take", proposal.message);
      // Each commit covers all proposals so far, so the last one made covers the whole epoch.
      // Sessions still waiting for a welcome return none.
      for (auto& [user, session] : circle.sessions)
        if (const auto made = session.take_proposals(append_proposals(proposal.message), circle.users).value())
          won = *made;
    }
    if (circle.epoch % 2) {
      const std::string both = outsider.ask("commit");
      // The outsider answers with commit and welcome joined, so the commit's own length tells
      // where to cut.
      const size_t size = mls::read_commit(both).value().size;
      won = {both.substr(0, size), both.substr(size)};
    } else {
      outsider.ask("take", won.commit);
    }

    for (auto& [user, session] : circle.sessions) {
      auto keys = session.is_ready() ? session.take_commit(won.commit, circle.users)
                                     : session.take_welcome(won.welcome, circle.users);
      REQUIRE(keys);
      session.send_with(std::move(*keys));
      Decryptor as_the_outsider;
      as_the_outsider.transition_to_key_ratchet(mls::Secret(outsider.ask("base_secret", mls::encode(user))), {});
      CHECK(as_the_outsider.decrypt_frame(session.encrypt(Codec::Opus, "a word").value(), {}) == "a word");
    }
  }
}

}
