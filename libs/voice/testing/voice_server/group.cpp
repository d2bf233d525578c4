/*
 * Orders the joins and leaves of one room into MLS commits and tells the clients when to use new
 * keys. A key package makes its sender wait; wake gathers those waiting and the seats of those
 * gone into a round of proposals, take_commit accepts the first fitting commit and reseats the
 * members, and take_ready counts them off until execute. Rounds and transitions never overlap.
 * Calls that change the group end in settle, which drops what has become pointless and starts the
 * gathering time; the owner must call wake when wake_at says.
 */
#include "voice/testing/voice_server/group.h"

#include <algorithm>

#include "voice/e2ee/proposals.h"
#include "voice/mls/crypto.h"
#include "voice/testing/voice_server.h"

namespace voice::testing {
namespace {

using mls::refused;

constexpr std::chrono::milliseconds GATHERING{20}, LONGEST_TRANSITION{2000};

Signal binary(Signal::Op op, std::string payload) {
  return {.op = op, .binary = std::move(payload)};
}

}

GroupKeeper::GroupKeeper(uint64_t group, ServerCounts& counts, Tell tell)
    : counts_(counts), tell_(std::move(tell)), group_{mls::encode(group), 0} {}

// A seat that is gone doesn't count: with seats 1, 2 (gone), 3, user 2 has no leaf even after
// coming back, and user 3 has leaf 2.
std::optional<uint32_t> GroupKeeper::leaf_of(UserId user) const {
  for (uint32_t leaf = 0; leaf < seats_.size(); ++leaf)
    if (seats_[leaf].user == user && !seats_[leaf].is_gone) return leaf;
  return {};
}

std::set<UserId> GroupKeeper::seated() const {
  std::set<UserId> users;
  for (const Seat& seat : seats_)
    if (seat.user && !seat.is_gone) users.insert(seat.user);
  return users;
}

std::set<UserId> GroupKeeper::waiting() const {
  std::set<UserId> users;
  for (const auto& [user, attendee] : attendees_)
    if (!attendee.package.empty()) users.insert(user);
  return users;
}

// Founders commit too, and each gets all Adds but its own.
std::set<std::string> GroupKeeper::references_given_to(UserId user) const {
  std::set<std::string> references;
  for (const Change& change : changes_)
    if (change.added != user) references.insert(change.proposal.reference);
  return references;
}

GroupKeeper::Change GroupKeeper::removal(uint32_t leaf) const {
  return {.proposal = mls::propose_remove(key_, group_, leaf), .removed = leaf};
}

void GroupKeeper::propose(const std::vector<Change>& more) {
  // Added to the open round, so a commit that lacks them no longer matches in take_commit and
  // counts as late.
  changes_.insert(changes_.end(), more.begin(), more.end());
  counts_.proposals += more.size();
  for (const UserId user : committers_) {
    std::string messages;
    for (const Change& change : more)
      if (change.added != user) messages += change.proposal.message;
    tell_(user, binary(Signal::Proposals, e2ee::append_proposals(messages)));
  }
}

void GroupKeeper::begin_round(Time now) {
  const std::set<UserId> newcomers = waiting();
  // A group is founded by two or more; a lone newcomer goes on waiting with their package.
  if (seats_.empty() && newcomers.size() < 2) return;
  std::vector<Change> changes;
  for (uint32_t leaf = 0; leaf < seats_.size(); ++leaf)
    if (seats_[leaf].is_gone) changes.push_back(removal(leaf));
  for (const UserId user : newcomers)
    changes.push_back({.proposal = mls::propose_add(key_, group_, attendees_[user].package), .added = user});
  if (changes.empty()) return;
  // Newcomers commit only when they found the group. Later they wait for the welcome that a seated
  // member makes.
  committers_ = seats_.empty() ? newcomers : seated();
  round_began_ = now;
  propose(changes);
}

// The user has lost what they knew of the group, or has left.
void GroupKeeper::withdraw(UserId user) {
  attendees_[user].package.clear();
  committers_.erase(user);
  if (transition_) transition_->unready.erase(user);
  if (const auto add = std::ranges::find(changes_, user, &Change::added); add != changes_.end()) {
    for (const UserId other : committers_)
      tell_(other, binary(Signal::Proposals, e2ee::revoke_proposals({add->proposal.reference})));
    changes_.erase(add);
  }
  if (const auto leaf = leaf_of(user)) {
    // Only marked: the leaf stays taken in the clients' tree until a commit with its Remove, and
    // blanking it now would shift where Adds land.
    seats_[*leaf].is_gone = true;
    // This can't wait for the next round: a newcomer refuses a group with a member who isn't in the call.
    if (!changes_.empty()) propose({removal(*leaf)});
  }
}

void GroupKeeper::settle(Time now) {
  if (!seats_.empty() && seated().empty()) forget_group();
  // A round that can't finish: nothing is left to commit, or there are fewer than two founders. A
  // remaining founder's package is kept, so a later round can propose it again.
  if (changes_.empty() || (seats_.empty() && committers_.size() < 2)) {
    changes_.clear();
    committers_.clear();
  }
  if (transition_ && transition_->unready.empty()) execute(now);
  // Set once and not pushed back: changes at 0 and 15 ms both go into the round at 20 ms.
  if (!gathering_until_) gathering_until_ = now + GATHERING;
}

void GroupKeeper::forget_group() {
  counts_.groups_forgotten += !seats_.empty();
  seats_.clear();
  changes_.clear();
  committers_.clear();
  transition_.reset();
  group_.epoch = 0;
  for (auto& [user, attendee] : attendees_) {
    // One whose package was still due now owes two: the first to arrive was made before this reset
    // and is dropped, the second counts.
    attendee = {.packages_owed = attendee.packages_owed + 1};
    tell_(user, {.op = Signal::PrepareEpoch, .fields = json::object({{"protocol_version", 1}, {"epoch", 1}})});
  }
}

// Repeats on the server what the commit does to the clients' tree, so leaves must be filled in the
// same order: Removes blank theirs first, then Adds take the leftmost blank leaf or a new one.
// With seats 1, 2 (gone), 3, a commit that removes leaf 1 and adds 4 and 5 gives 1, 4, 3, 5.
void GroupKeeper::move_seats(UserId committer, const std::vector<std::string>& references) {
  if (seats_.empty()) seats_.push_back({.user = committer});
  attendees_[committer].package.clear();
  for (const Change& change : changes_)
    if (!change.added) seats_[change.removed] = {};
  for (const std::string& reference : references) {
    // The search can't miss, as take_commit has compared the references with those given out.
    const UserId added =
        std::ranges::find(changes_, reference, [](const Change& change) { return change.proposal.reference; })->added;
    if (!added) continue;
    const auto blank = std::ranges::find(seats_, UserId(0), &Seat::user);
    (blank == seats_.end() ? seats_.emplace_back() : *blank).user = added;
    attendees_[added].package.clear();
  }
  changes_.clear();
  committers_.clear();
  ++group_.epoch;
}

void GroupKeeper::execute(Time now) {
  transition_.reset();
  ++counts_.transitions;
  counts_.last_rekey = std::chrono::duration_cast<std::chrono::microseconds>(now - round_began_);
  for (const auto& [user, attendee] : attendees_)
    tell_(user, {.op = Signal::ExecuteTransition, .fields = json::object({{"transition_id", last_transition_}})});
}

void GroupKeeper::enter(UserId user) {
  attendees_[user] = {};
  tell_(user, binary(Signal::ExternalSender, mls::external_sender(key_)));
}

void GroupKeeper::leave(UserId user, Time now) {
  // One who is left alone has dropped the group already, at op 13.
  const bool leaves_one = attendees_.size() == 2;
  // Before the erase, as withdraw looks the user up with [] and would put them back.
  if (!leaves_one) withdraw(user);
  attendees_.erase(user);
  if (leaves_one) {
    forget_group();
    tell_(attendees_.begin()->first,
          {.op = Signal::PrepareTransition, .fields = json::object({{"protocol_version", 1}, {"transition_id", 0}})});
  }
  settle(now);
}

Result<void> GroupKeeper::take_key_package(UserId user, std::string_view package, Time now) {
  const auto facts = mls::check_key_package(package);
  if (!facts) return std::unexpected(facts.error());
  if (facts->identity != mls::encode(user)) return refused("the key package is somebody else's");
  if (facts->not_before != 0 || facts->not_after != UINT64_MAX) return refused("the key package has a lifetime");
  Attendee& attendee = attendees_[user];
  // Checked before the debt, or a repeat would be refused as unasked.
  if (!packages_seen_.insert(facts->reference).second) return {};  // repeated after a resume
  if (attendee.packages_owed == 0) return refused("nobody asked for a key package");
  ++counts_.key_packages;
  if (--attendee.packages_owed > 0) return {};
  attendee.package = package;
  attendee.reference = facts->reference;
  settle(now);
  return {};
}

Result<void> GroupKeeper::take_commit(UserId user, std::string_view message, Time now) {
  const auto facts = mls::read_commit(message);
  if (!facts) return std::unexpected(facts.error());
  if (facts->group.id != group_.id) return refused("the commit is for another group");
  // Not the client's fault: another's commit came first, or proposals were added or revoked while
  // this one was on its way. It is counted and passed over.
  if (!committers_.contains(user) || facts->group.epoch != group_.epoch ||
      !std::ranges::is_permutation(facts->references, references_given_to(user))) {
    ++counts_.late_commits;
    return {};
  }
  // A founder has no seat yet and commits from leaf 0 of a group of their own.
  if (facts->leaf != leaf_of(user).value_or(0)) return refused("the commit comes from another's leaf");

  const std::string_view welcome = message.substr(facts->size);
  if (welcome.starts_with(mls::encode(mls::VERSION))) return refused("the welcome is not bare");
  std::map<UserId, std::string> welcomes;
  // Done before anything is changed: a refusal here leaves the round open, and move_seats empties
  // changes_.
  for (const Change& change : changes_) {
    if (!change.added || change.added == user) continue;
    auto own = mls::welcome_for(welcome, attendees_[change.added].reference);
    if (!own) return std::unexpected(own.error());
    welcomes[change.added] = std::move(*own);
  }
  if (welcomes.empty() && !welcome.empty()) return refused("the commit adds nobody, yet has a welcome");

  const bool is_first = seats_.empty();
  // The first commit goes out as 0, which needs no answer and starts no transition; later ones
  // count from 1.
  const std::string id = mls::encode(is_first ? uint16_t(0) : ++last_transition_);
  move_seats(user, facts->references);
  ++counts_.commits;
  for (const UserId member : seated())
    tell_(member, welcomes.contains(member)
                      ? binary(Signal::Welcome, id + welcomes[member])
                      : binary(Signal::AnnounceCommit, id + std::string(message.substr(0, facts->size))));
  if (!is_first) transition_ = {seated(), now + LONGEST_TRANSITION};
  settle(now);
  return {};
}

Result<void> GroupKeeper::take_ready(UserId user, uint16_t transition, Time now) {
  if (transition == 0 || transition > last_transition_) return refused("ready for a transition that needs no answer");
  if (transition_ && transition == last_transition_) transition_->unready.erase(user);
  settle(now);
  return {};
}

void GroupKeeper::take_refusal(UserId user, Time now) {
  ++counts_.refused_commits;
  ++attendees_[user].packages_owed;
  withdraw(user);
  settle(now);
}

std::optional<Time> GroupKeeper::wake_at() const {
  if (transition_) return transition_->deadline;
  // An open round has no time limit: it ends by a commit, or when settle or forget_group drops it.
  return changes_.empty() ? gathering_until_ : std::nullopt;
}

void GroupKeeper::wake(Time now) {
  if (wake_at().value_or(Time::max()) > now) return;
  if (transition_) {
    ++counts_.transitions_timed_out;
    execute(now);
  }
  gathering_until_.reset();
  begin_round(now);
}

}
