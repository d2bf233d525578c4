/*
 * Sets the server's GroupKeeper against real client keys, without sockets or threads. The keeper's
 * messages fill a guest's `down` queue and the client's own fill `up`. In step the dice choose at
 * most one event, so messages of different guests overtake each other while a single queue keeps
 * its order. settle then delivers everything, and the check has the guests decrypt each other.
 * deliver fails the test if either side calls a message wrong.
 */
#include <deque>
#include <random>

#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "voice/session/dave_call_state.h"
#include "voice/testing/voice_server.h"
#include "voice/testing/voice_server/group.h"

namespace voice::testing {
namespace {

using namespace std::chrono_literals;

// The server's group and the clients' keys on a made clock. Each message waits in its queue until the dice deliver it.
class History {
 public:
  explicit History(uint64_t seed) : dice_(seed) {}

  // One of five users is drawn, who joins on a roll of 0 to 9 if absent. If present, 0 and 1 make
  // them leave, 2 orders damage, 3 to 14 let time pass, and above that odd rolls deliver down and
  // even ones up. Once a guest's signal has been damaged, a 2 passes time too.
  void step() {
    const UserId user = 1 + dice_() % 5;
    const int roll = dice_() % 100;
    if (!guests_.contains(user)) {
      if (roll < 10) join(user);
    } else if (roll < 2) {
      leave(user);
    } else if (roll < 3 && guests_[user].spoilt < 1) {
      guests_[user].is_spoiling = true;
    } else if (roll < 15) {
      // 10 ms is half a gathering time; 2 s is as long as a transition may last, so one under way
      // goes ahead without the slow.
      keeper_.wake(now_ += roll == 14 ? 2s : 10ms);
    } else {
      roll % 2 ? deliver_down(user) : deliver_up(user);
    }
  }

  void settle() {
    for (bool has_moved = true; has_moved;) {
      // Read before wake, which may clear it: a round that wake begins can need more turns.
      has_moved = keeper_.wake_at().has_value();
      keeper_.wake(now_ += 20ms);
      for (auto& [user, guest] : guests_)
        while (deliver_down(user) || deliver_up(user)) has_moved = true;
    }
  }

  void check_that_all_hear_each_other() {
    if (guests_.size() < 2) return;
    for (auto& [speaker, guest] : guests_) {
      REQUIRE(guest.keys->flow() == Flow::Flowing);
      const std::string frame = guest.keys->encrypt(Media::Audio, "a word").value();
      for (auto& [listener, other] : guests_)
        if (listener != speaker) CHECK(other.keys->decrypt(speaker, frame, now_) == "a word");
    }
  }

 private:
  struct Guest {
    std::optional<DaveCallState> keys;
    std::deque<Signal> down;
    std::deque<signaling::Signal> up;
    bool is_spoiling = false;
    int spoilt = 0;
  };

  void join(UserId user) {
    Guest& guest = guests_[user];
    // The callback refers to `guest` inside the map, whose nodes don't move when others join or
    // leave. 7 is the group that keeper_ has too.
    guest.keys.emplace(Role::Call, user, 7, std::make_shared<mls::SigningKey>(mls::SigningKey::generate()),
                       [&guest](signaling::Signal signal) { guest.up.push_back(std::move(signal)); });
    guest.keys->begin(false);
    // The newcomer is in the map already, so this loop tells them of themselves as well.
    for (auto& [id, other] : guests_) {
      other.down.push_back({.op = Signal::ClientsConnect, .fields = user});
      guest.down.push_back({.op = Signal::ClientsConnect, .fields = id});
    }
    // Comes last, so that the participants are queued ahead of the group's messages.
    keeper_.enter(user);
  }

  void leave(UserId user) {
    guests_.erase(user);
    for (auto& [id, other] : guests_) other.down.push_back({.op = Signal::ClientDisconnect, .fields = user});
    keeper_.leave(user, now_);
  }

  Result<void> hear(Guest& guest, Signal signal) {
    DaveCallState& keys = *guest.keys;
    const auto transition = uint16_t(signal.fields["transition_id"].integer().value_or(0));
    if (signal.op == Signal::ClientsConnect) keys.add_participants({*signal.fields.integer()}).value();
    if (signal.op == Signal::ExecuteTransition) keys.execute_transition(transition);
    if (signal.op == Signal::ClientDisconnect) return keys.remove_participant(*signal.fields.integer());
    if (signal.op == Signal::PrepareTransition) return keys.prepare_transition(transition);
    if (signal.op == Signal::PrepareEpoch) return keys.start_again();
    if (signal.op == Signal::ExternalSender) return keys.set_external_sender(*signal.binary);
    if (signal.op == Signal::Proposals) return keys.take_proposals(*signal.binary);
    if (!signal.binary) return {};
    // Of the binary signals, commits and welcomes alone come this far. The first damage is an XOR
    // with 1, which is sure to change the last byte, and exchange keeps it to one signal.
    if (std::exchange(guest.is_spoiling, false)) signal.binary->back() ^= ++guest.spoilt;
    return keys.take_commit_or_welcome(signaling::Op(signal.op), *signal.binary, now_);
  }

  Result<void> serve(UserId user, const signaling::Signal& signal) {
    if (signal.is_binary)
      return signal.bytes[0] == Signal::KeyPackage ? keeper_.take_key_package(user, signal.bytes.substr(1), now_)
                                                   : keeper_.take_commit(user, signal.bytes.substr(1), now_);
    const json::Value message = json::parse(signal.bytes).value();
    if (message["op"].integer() == Signal::TransitionReady)
      return keeper_.take_ready(user, *message["d"]["transition_id"].integer(), now_);
    CHECK(guests_[user].spoilt > 0);  // nobody refuses a sound commit
    keeper_.take_refusal(user, now_);
    return {};
  }

  static bool deliver(auto& queue, auto take) {
    if (queue.empty()) return false;
    // Out of the queue before it is handled, as handling may add to the queue.
    const auto signal = std::move(queue.front());
    queue.pop_front();
    const Result<void> taken = take(signal);
    REQUIRE_MESSAGE(taken, (taken ? "" : taken.error().text));
    return true;
  }
  bool deliver_down(UserId user) {
    return deliver(guests_[user].down, [&](const Signal& signal) { return hear(guests_[user], signal); });
  }
  bool deliver_up(UserId user) {
    return deliver(guests_[user].up, [&](const signaling::Signal& signal) { return serve(user, signal); });
  }

  std::mt19937_64 dice_;
  Time now_;
  ServerCounts counts_;
  std::map<UserId, Guest> guests_;
  // Uses at, not []: a message to somebody who has left must throw, not bring them back.
  GroupKeeper keeper_{7, counts_, [this](UserId user, Signal signal) { guests_.at(user).down.push_back(signal); }};
};

}

TEST_CASE("voice server: however joins, leaves, damage and late messages fall, all end up with the same keys") {
  for (uint64_t seed = 1; seed <= 12; ++seed) {
    CAPTURE(seed);
    History history(seed);
    // Later stretches go on from the settled group instead of starting a new history.
    for (int stretch = 0; stretch < 4; ++stretch) {
      for (int step = 0; step < 200; ++step) history.step();
      history.settle();
      history.check_that_all_hear_each_other();
    }
  }
}

}
