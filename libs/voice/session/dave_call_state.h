#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "voice/e2ee/session.h"
#include "voice/session/track.h"
#include "voice/signaling/messages.h"

namespace voice {

// End-to-end encryption as one connection sees it: who belongs to the call, which keys are in use and which wait, and
// what the server is told. Every error ends the connection.
class DaveCallState {
 public:
  using Say = std::function<void(signaling::Signal)>;

  DaveCallState(Role, UserId own, uint64_t group, std::shared_ptr<const mls::SigningKey>, Say);

  void begin(bool is_plain);  // at the session description

  // The server's messages.
  Result<std::vector<UserId>> add_participants(const std::vector<UserId>&);  // returns those who are new
  Result<void> remove_participant(UserId);
  Result<void> set_external_sender(std::string_view);
  Result<void> take_proposals(std::string_view);
  Result<void> take_commit_or_welcome(signaling::Op, std::string_view, Time);
  Result<void> prepare_transition(uint16_t id);
  void execute_transition(uint16_t id);
  Result<void> start_again();  // a new group, from a new key package

  // The server sends nothing to the first person in a room. So if it stays silent for a while, we are alone.
  Result<void> notice_solitude();

  Flow flow() const;
  bool is_plain() const { return is_plain_; }
  bool is_connected(UserId user) const { return connected_.contains(user); }
  const std::vector<UserId>& key_holders() const { return key_holders_; }  // of the keys that we send with
  const char* timeout_message() const;

  Result<std::string> encrypt(Media, std::string_view frame);
  Result<std::string> decrypt(UserId, std::string_view frame, Time);

 private:
  struct Transition {
    uint16_t id;
    e2ee::SenderKeys keys;
    std::vector<UserId> members;
  };

  bool group_has_member(UserId) const;
  void prune_participants();
  Result<void> count_transition();
  Result<void> reset();
  Result<void> enter_sole_member();
  Result<void> apply_commit_or_welcome(signaling::Op, uint16_t id, std::string_view message, Time);
  void send_key_package();

  const Role role_;
  const UserId own_;
  const Say say_;
  e2ee::Session session_;
  e2ee::Users connected_;
  e2ee::Users participants_;           // the connected, and those who left but are in the group until the next commit
  std::vector<Transition> committed_;  // wait for their execution, the oldest first
  std::vector<UserId> key_holders_;
  std::optional<uint16_t> prepared_;
  int transitions_ = 0, recoveries_ = 0;
  bool is_recovering_ = false;  // we have refused a commit or welcome, and taken none since
  bool is_plain_ = false, is_sole_member_ = false, is_media_ready_ = false;
};

}
