#include "voice/session/dave_call_state.h"

#include <algorithm>

#include "base/log.h"
#include "voice/transport/wire.h"

namespace voice {

using signaling::Op;
using signaling::refusal;

namespace {

constexpr int MOST_TRANSITIONS = 1024, MOST_RECOVERIES = 3;

}

DaveCallState::DaveCallState(Role role, UserId own, uint64_t group, std::shared_ptr<const mls::SigningKey> key, Say say)
    : role_(role),
      own_(own),
      say_(std::move(say)),
      session_(own, group, std::move(key)),
      connected_{own},
      participants_{own} {}

void DaveCallState::begin(bool is_plain) {
  is_plain_ = is_plain;
  if (!is_plain) send_key_package();
}

Result<std::vector<UserId>> DaveCallState::add_participants(const std::vector<UserId>& users) {
  e2ee::Users admitted = participants_;
  admitted.insert(users.begin(), users.end());
  if (admitted.size() > signaling::MOST_PARTICIPANTS) return refusal("Voice channel exceeds the participant limit");
  participants_ = std::move(admitted);

  std::vector<UserId> joined;
  for (const UserId user : users)
    if (connected_.insert(user).second) joined.push_back(user);
  if (!joined.empty()) is_sole_member_ = false;
  return joined;
}

Result<void> DaveCallState::remove_participant(UserId user) {
  if (user == own_) return refusal("Discord removed this device from the call");
  if (!connected_.erase(user)) return {};
  prune_participants();
  if (is_plain_) return {};
  if (connected_.size() == 1 && session_.epoch()) return enter_sole_member();
  // Until the next commit, somebody who has left still knows the keys. A call goes on meanwhile, a stream waits.
  if (role_ != Role::Call && group_has_member(user)) is_media_ready_ = false;
  return {};
}

Result<void> DaveCallState::set_external_sender(std::string_view package) {
  if (session_.set_external_sender(package)) return {};
  return refusal(role_, {"DAVE external sender validation failed", "Stream DAVE external sender validation failed"});
}

Result<void> DaveCallState::take_proposals(std::string_view proposals) {
  const auto commit = session_.take_proposals(proposals, connected_);
  if (!commit) return std::unexpected(commit.error());
  if (!*commit) return {};
  auto answer = signaling::build_binary(Op::CommitWelcome, (*commit)->commit + (*commit)->welcome);
  if (answer.bytes.size() > signaling::LONGEST_MESSAGE) return refusal("DAVE response exceeds call budget");
  say_(std::move(answer));
  return {};
}

Result<void> DaveCallState::take_commit_or_welcome(Op op, std::string_view payload, Time now) {
  if (payload.size() < 2) return refusal(role_, {"Truncated DAVE transition", "Truncated stream DAVE transition"});
  const uint16_t id = read_u16(payload, 0);
  // The group goes on until our refusal has reached the server. Its commits in between must not count as new failures.
  if (is_recovering_ && op == Op::AnnounceCommit && e2ee::is_commit_of_running_group(payload.substr(2))) return {};
  const auto applied = apply_commit_or_welcome(op, id, payload.substr(2), now);
  is_recovering_ = !applied;
  if (applied) {
    if (id == 0)
      execute_transition(id);
    else
      say_(signaling::build_ready_for_transition(id));
    return {};
  }

  log::warn("talverno::voice", "voice: refused transition {}: {}", id, applied.error().text);
  say_(signaling::build_invalid_commit_welcome(id));
  if (++recoveries_ > MOST_RECOVERIES) return refusal("DAVE recovery limit reached; rejoin the call");
  return start_again();
}

Result<void> DaveCallState::prepare_transition(uint16_t id) {
  if (id != 0 || session_.is_ready()) {
    prepared_ = id;
    if (id == 0)
      execute_transition(id);
    else
      say_(signaling::build_ready_for_transition(id));
    return {};
  }
  prepared_.reset();
  return connected_.size() == 1 ? enter_sole_member() : Result<void>();
}

// Commits may overlap, and the server executes even one that we refused.
void DaveCallState::execute_transition(uint16_t id) {
  const auto commit = std::ranges::find(committed_, id, &Transition::id);
  const bool was_prepared = prepared_ == id;
  if (was_prepared) prepared_.reset();
  if (commit != committed_.end()) {
    session_.send_with(std::move(commit->keys));
    key_holders_ = std::move(commit->members);
    committed_.erase(committed_.begin(), commit + 1);
    is_media_ready_ = true;
  } else if (!was_prepared) {
    log::info("talverno::voice", "voice: ignored transition {}, which we don't wait for", id);
  } else if (committed_.empty()) {
    is_media_ready_ = session_.can_send();
  }
}

Result<void> DaveCallState::start_again() {
  const auto fresh = reset();
  if (fresh) send_key_package();
  return fresh;
}

Result<void> DaveCallState::notice_solitude() {
  const bool is_idle = flow() == Flow::Stopped && committed_.empty() && !prepared_;
  return is_idle && connected_.size() == 1 && session_.epoch() ? enter_sole_member() : Result<void>();
}

Flow DaveCallState::flow() const {
  if (is_plain_) return Flow::Flowing;
  if (is_sole_member_) return Flow::Alone;
  if (!is_media_ready_) return Flow::Stopped;
  return committed_.empty() && !prepared_ ? Flow::Flowing : Flow::Changing;
}

const char* DaveCallState::timeout_message() const {
  if (session_.is_ready() && (!committed_.empty() || prepared_))
    return "Discord DAVE transition execution timed out; no audio was enabled";
  return "Discord DAVE group negotiation timed out; no accepted commit or welcome was received";
}

Result<std::string> DaveCallState::encrypt(Media media, std::string_view frame) {
  if (is_plain_) return std::string(frame);
  const bool is_audio = media == Media::Audio;
  if (is_media_ready_)
    if (auto sealed = session_.encrypt(is_audio ? e2ee::Codec::Opus : e2ee::Codec::H264, frame)) return sealed;
  return refusal(is_audio ? "DAVE audio encryption failed" : "DAVE H264 encryption failed");
}

Result<std::string> DaveCallState::decrypt(UserId user, std::string_view frame, Time now) {
  if (is_plain_) return std::string(frame);
  if (participants_.contains(user))
    if (auto opened = session_.decrypt(user, frame, now)) return opened;
  return refusal("DAVE decryption failed");
}

bool DaveCallState::group_has_member(UserId user) const {
  return std::ranges::count(session_.members(), user) > 0;
}

void DaveCallState::prune_participants() {
  std::erase_if(participants_, [&](UserId user) { return !connected_.contains(user) && !group_has_member(user); });
}

Result<void> DaveCallState::count_transition() {
  if (++transitions_ > MOST_TRANSITIONS) return refusal("Call key transition budget exhausted; rejoin the call");
  return {};
}

Result<void> DaveCallState::reset() {
  is_sole_member_ = is_media_ready_ = false;
  committed_.clear();
  key_holders_.clear();
  prepared_.reset();
  session_.reset();
  prune_participants();
  return count_transition();
}

Result<void> DaveCallState::enter_sole_member() {
  if (session_.epoch() != 0)
    if (auto fresh = reset(); !fresh) return fresh;
  if (!session_.epoch()) return refusal("DAVE group is missing");
  prepared_.reset();
  is_sole_member_ = true;
  return {};
}

Result<void> DaveCallState::apply_commit_or_welcome(Op op, uint16_t id, std::string_view message, Time now) {
  if (message.empty()) return refusal("Truncated DAVE group transition");
  if (auto counted = count_transition(); !counted) return counted;
  auto keys = op == Op::Welcome ? session_.take_welcome(message, participants_, now)
                                : session_.take_commit(message, participants_, now);
  if (!keys) return std::unexpected(keys.error());

  is_sole_member_ = false;
  prune_participants();
  std::erase_if(committed_, [&](const Transition& earlier) { return earlier.id == id; });
  committed_.push_back({id, std::move(*keys), session_.members()});
  return {};
}

void DaveCallState::send_key_package() {
  say_(signaling::build_binary(Op::KeyPackage, session_.key_package()));
}

}
