#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "base/result.h"
#include "voice/mls/delivery.h"
#include "voice/mls/signing_key.h"
#include "voice/session/track.h"

namespace voice::testing {

struct ServerCounts;

// A message to a client, before it is numbered.
struct Signal {
  enum Op : uint8_t {
    Identify,
    SelectProtocol,
    Ready,
    Heartbeat,
    SessionDescription,
    Speaking,
    HeartbeatAck,
    Resume,
    Hello,
    Resumed,
    ClientsConnect = 11,
    Video,
    ClientDisconnect,
    MediaSinkWants = 15,
    PrepareTransition = 21,
    ExecuteTransition,
    TransitionReady,
    PrepareEpoch,
    ExternalSender,
    KeyPackage,
    Proposals,
    CommitWelcome,
    AnnounceCommit,
    Welcome,
    InvalidCommit,
  };

  Op op;
  json::Value fields;
  std::optional<std::string> binary;  // in place of the fields
};

// The server's side of one room's MLS group: who sits at which leaf, and what is under way. It knows no secret of the
// group, has no socket and reads no clock. An error is the client's fault.
class GroupKeeper {
 public:
  using Tell = std::function<void(UserId, Signal)>;
  GroupKeeper(uint64_t group, ServerCounts&, Tell);

  void enter(UserId);
  void leave(UserId, Time);

  Result<void> take_key_package(UserId, std::string_view, Time);
  Result<void> take_commit(UserId, std::string_view, Time);
  Result<void> take_ready(UserId, uint16_t transition, Time);
  void take_refusal(UserId, Time);

  std::optional<Time> wake_at() const;
  void wake(Time);

 private:
  struct Attendee {
    int packages_owed = 1;  // it makes a new one at each reset, and only the last is good
    std::string package, reference;
  };
  struct Seat {
    UserId user = 0;  // 0: blank
    bool is_gone = false;
  };
  struct Change {
    mls::SignedProposal proposal;
    UserId added = 0;  // 0: a Remove
    uint32_t removed = 0;
  };
  struct Transition {
    std::set<UserId> unready;
    Time deadline;
  };

  std::optional<uint32_t> leaf_of(UserId) const;
  std::set<UserId> seated() const;
  std::set<UserId> waiting() const;
  std::set<std::string> references_given_to(UserId) const;

  Change removal(uint32_t leaf) const;
  void propose(const std::vector<Change>&);
  void begin_round(Time);
  void withdraw(UserId);
  void settle(Time);
  void forget_group();
  void move_seats(UserId committer, const std::vector<std::string>& references);
  void execute(Time);

  ServerCounts& counts_;
  const Tell tell_;
  const mls::SigningKey key_ = mls::SigningKey::generate();
  mls::GroupAt group_;
  std::map<UserId, Attendee> attendees_;
  std::set<std::string> packages_seen_;
  std::vector<Seat> seats_;  // by leaf; none: no group yet

  // A round: proposals that wait for their commit.
  std::vector<Change> changes_;
  std::set<UserId> committers_;
  Time round_began_;

  std::optional<Time> gathering_until_;
  std::optional<Transition> transition_;
  uint16_t last_transition_ = 0;
};

}
