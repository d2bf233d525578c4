/*
 * Follows one member through the epochs of a call's MLS group. set_external_sender() founds a
 * pending group of one; take_proposals() commits to what the server proposes and keeps the
 * resulting group aside; take_commit() or take_welcome() then enters the epoch that the server
 * chose. enter() hands every other member's base secret to a Decryptor and returns our own, which
 * goes out as SenderKeys and which send_with() turns into the Encryptor. New state is built on the
 * side and stored after the last check, so a refused message leaves the session as it was.
 */
#include "voice/e2ee/session.h"

#include <algorithm>
#include <map>

#include "base/log.h"
#include "voice/e2ee/decryptor.h"
#include "voice/e2ee/encryptor.h"
#include "voice/e2ee/proposals.h"
#include "voice/mls/group.h"
#include "voice/mls/welcome.h"

namespace voice::e2ee {

struct SessionState {
  // What this member sent last, and the epoch that follows if the server chooses it.
  struct OwnCommit {
    std::string bytes;
    mls::Group next;
  };

  UserId own;
  std::string group_id;
  std::shared_ptr<const mls::SigningKey> signing_key;
  std::optional<mls::ExternalSender> external_sender;
  // keys_made grows with each epoch entered; a SenderKeys counts only if its number is above
  // keys_in_use.
  uint64_t keys_made = 0, keys_in_use = 0;  // numbers of SenderKeys

  // All that were handed out, since a welcome may be for any one of them.
  std::vector<mls::OwnKeyPackage> key_packages;
  std::optional<mls::Group> group;
  // Those proposed for the current group; own_commit covers exactly these.
  std::vector<mls::CheckedProposal> proposals;
  std::optional<OwnCommit> own_commit;
  bool is_ready = false;
  std::optional<Encryptor> encryptor;
  std::map<UserId, Decryptor> decryptors;
};

namespace {

using mls::refused;

constexpr std::string_view EXPORTER_LABEL = "Discord Secure Frames v0";
constexpr size_t MOST_MEMBERS = 128;
constexpr auto BAD_PROPOSAL = "DAVE proposal validation failed", BAD_COMMIT = "DAVE commit validation failed",
               BAD_WELCOME = "DAVE welcome validation failed",
               WRONG_MEMBERS = "DAVE group does not match the authenticated call participants";

// The user sees the text, the log gets the reason.
std::unexpected<base::Error> failure(const char* text, std::string_view reason) {
  log::warn("talverno::voice", "e2ee: {}: {}", text, reason);
  return refused(text);
}

// An identity that isn't a user id gives 0, which changed_proposals() and is_this_call() refuse.
UserId user_of(const mls::LeafNode& leaf) {
  return mls::decode<UserId>(leaf.credential.identity).value_or(0);
}

std::vector<UserId> members_of(const mls::Group& group) {
  std::vector<UserId> users;
  for (mls::LeafIndex index = 0; index < group.tree.leaf_count(); ++index)
    if (const mls::LeafNode* leaf = group.tree.leaf(index)) users.push_back(user_of(*leaf));
  return users;
}

// The id is little-endian here, and big-endian in the credential.
mls::Secret base_secret(const mls::Group& group, UserId user) {
  return mls::export_secret(group.secrets, EXPORTER_LABEL, mls::encode(std::byteswap(user)), mls::KEY_SIZE);
}

mls::OwnKeyPackage make_key_package(const SessionState& state) {
  return mls::make_key_package(mls::encode(state.own), *state.signing_key);
}

// Proposals and our commit hold for one epoch only, so they go whenever the group changes.
void set_group(SessionState& state, std::optional<mls::Group> group) {
  state.group = std::move(group);
  state.proposals.clear();
  state.own_commit.reset();
}

// Needs an external sender to be set, and makes a key package just for this group, not one kept
// for a welcome.
void found_pending_group(SessionState& state) {
  set_group(state, mls::found_group(state.group_id, make_key_package(state), *state.external_sender));
}

Result<std::vector<mls::CheckedProposal>> changed_proposals(const SessionState& state, const ProposalChanges& changes,
                                                            const Users& connected) {
  // Works on a copy, so that a bad message halfway leaves the held proposals as they were.
  std::vector<mls::CheckedProposal> proposals = state.proposals;
  std::erase_if(proposals, [&](const auto& held) { return std::ranges::count(changes.revoked, held.reference); });
  for (const mls::PublicMessage& message : changes.appended) {
    if (!state.is_ready && message.content.epoch != 0) continue;  // for the group that we wait to be added to
    auto checked = mls::check_proposal(*state.group, message);
    if (!checked) return failure(BAD_PROPOSAL, checked.error().text);
    if (const auto* add = std::get_if<mls::Add>(&checked->proposal))
      if (const UserId user = user_of(add->key_package.leaf); user == 0 || !connected.contains(user))
        return failure(BAD_PROPOSAL, fmt::format("user {} is not in the call", user));
    // A proposal sent twice counts once; the size check in take_proposals() relies on it.
    if (!std::ranges::count(proposals, checked->reference, &mls::CheckedProposal::reference))
      proposals.push_back(std::move(*checked));
  }
  if (proposals.size() > MOST_PROPOSALS) return refused("Disallowed DAVE proposal");
  return proposals;
}

Result<mls::Group> group_after_commit(const SessionState& state, std::string_view bytes) {
  if (!state.group) return failure(BAD_COMMIT, "there is no group");
  // A member of an MLS group can't process its own commit as a receiver does, so the group made
  // along with it is used. Before the first epoch this is the sole way in by commit: our group of
  // one has no other member who could have made one.
  if (state.own_commit && state.own_commit->bytes == bytes) return state.own_commit->next;
  if (!state.is_ready) return refused("Initial DAVE commit differs from the locally proposed commit");
  const auto message = mls::decode<mls::PublicMessage>(bytes);
  if (!message) return failure(BAD_COMMIT, "it is malformed");
  auto next = mls::take_commit(*state.group, *message, state.proposals);
  if (!next) return failure(BAD_COMMIT, next.error().text);
  return next;
}

Result<mls::Group> group_after_welcome(const SessionState& state, std::string_view bytes) {
  if (state.is_ready || !state.external_sender) return failure(BAD_WELCOME, "none is expected");
  const auto welcome = mls::decode<mls::Welcome>(bytes);
  if (!welcome) return failure(BAD_WELCOME, "it is malformed");
  // The welcome names key packages by reference; the match also gives the private keys for
  // join_group().
  const auto own = std::ranges::find_if(state.key_packages, [&](const mls::OwnKeyPackage& made) {
    return mls::secrets_for(*welcome, mls::reference_of(made.package));
  });
  if (own == state.key_packages.end()) return failure(BAD_WELCOME, "it is for none of our key packages");
  auto group = mls::join_group(*welcome, *own);
  if (!group) return failure(BAD_WELCOME, group.error().text);
  // Exactly one sender, the one we know: whoever is listed there can propose changes to the group.
  if (mls::external_senders(*group) != std::vector{*state.external_sender})
    return failure(BAD_WELCOME, "the group listens to another external sender");
  return group;
}

bool is_this_call(const SessionState& state, const mls::Group& group, const Users& admitted) {
  // Two leaves with the same user make `distinct` smaller than `members`. std::ranges::includes
  // needs both sides sorted, which std::set ensures.
  const std::vector<UserId> members = members_of(group);
  const Users distinct(members.begin(), members.end());
  return group.context.group_id == state.group_id && members.size() <= MOST_MEMBERS &&
         distinct.size() == members.size() && !distinct.contains(0) && std::ranges::includes(admitted, distinct);
}

// Returns the base secret of this member's own keys.
Result<mls::Secret> enter(SessionState& state, Result<mls::Group> group, const Users& admitted, Time now) {
  if (!group) return std::unexpected(group.error());
  if (!is_this_call(state, *group, admitted)) return refused(WRONG_MEMBERS);
  const std::vector<UserId> members = members_of(*group);
  // Those who stay keep their Decryptor, so frames under the old epoch's keys still open for a
  // while.
  std::erase_if(state.decryptors, [&](const auto& entry) { return !std::ranges::count(members, entry.first); });
  for (const UserId user : members)
    if (user != state.own) state.decryptors[user].transition_to_key_ratchet(base_secret(*group, user), now);
  // Moves the group, so the lines above read it first and the return reads it from the state.
  set_group(state, std::move(*group));
  // Key packages are for a single join, and this member is in now.
  state.key_packages.clear();
  state.is_ready = true;
  return base_secret(*state.group, state.own);
}

}

bool is_commit_of_running_group(std::string_view commit) {
  const auto message = mls::decode<mls::PublicMessage>(commit);
  return message && message->content.epoch > 0;
}

Session::Session(UserId own, uint64_t group, std::shared_ptr<const mls::SigningKey> signing_key)
    : state_(new SessionState{.own = own, .group_id = mls::encode(group), .signing_key = std::move(signing_key)}) {}

Session::~Session() = default;
Session::Session(Session&&) noexcept = default;
Session& Session::operator=(Session&&) noexcept = default;

void Session::reset() {
  SessionState& state = *state_;
  set_group(state, {});
  state.key_packages.clear();
  state.is_ready = false;
  // Makes keys from before the reset too old for send_with(): after three epochs, numbers 1 to 3
  // are ignored and the next is 4.
  state.keys_in_use = state.keys_made;
  state.encryptor.reset();
  state.decryptors.clear();
  if (state.external_sender) found_pending_group(state);
}

Result<void> Session::set_external_sender(std::string_view bytes) {
  constexpr auto TEXT = "DAVE external sender validation failed";
  auto sender = mls::decode<mls::ExternalSender>(bytes);
  if (!sender || !mls::is_point(sender->signature_key)) return failure(TEXT, "it is malformed");
  // Comes before the check below, so that a repeat of the same sender is fine even in a running
  // group.
  if (sender == state_->external_sender) return {};
  // Once a commit is out or a group is entered, another sender would no longer match it.
  if (state_->is_ready || state_->own_commit) return failure(TEXT, "the group has another one");
  state_->external_sender = std::move(sender);
  found_pending_group(*state_);
  return {};
}

// Written bare, not as an MLSMessage. Suspect this first if a server never adds us.
std::string Session::key_package() {
  return mls::encode(state_->key_packages.emplace_back(make_key_package(*state_)).package);
}

Result<std::optional<Commit>> Session::take_proposals(std::string_view payload, const Users& connected) {
  SessionState& state = *state_;
  if (payload.size() > LONGEST_MESSAGE) return refused("DAVE proposals exceed the signaling budget");
  // Without an external sender there is no group to change.
  if (!state.group) return std::nullopt;
  const auto changes = read_proposal_changes(payload);
  if (!changes) return std::unexpected(changes.error());
  auto proposals = changed_proposals(state, *changes, connected);
  if (!proposals) return std::unexpected(proposals.error());
  // One payload either appends or revokes, so an equal size means an equal list: with 3 held, one
  // of them sent again leaves 3.
  if (proposals->size() == state.proposals.size()) return std::nullopt;  // nothing new: the commit that was sent holds
  // All were revoked, so group_after_commit() must no longer accept the commit made for them.
  if (proposals->empty()) {
    state.proposals.clear();
    state.own_commit.reset();
    return std::nullopt;
  }

  auto made = mls::make_commit(*state.group, *proposals, *state.signing_key);
  if (!made) return failure(BAD_PROPOSAL, made.error().text);
  Commit commit{mls::encode(made->message), made->welcome ? mls::encode(*made->welcome) : ""};
  if (1 + commit.commit.size() + commit.welcome.size() > LONGEST_MESSAGE)
    return refused("DAVE response exceeds call budget");
  state.proposals = std::move(*proposals);
  state.own_commit = {commit.commit, std::move(made->next)};
  return commit;
}

Result<SenderKeys> Session::take_commit(std::string_view bytes, const Users& admitted, Time now) {
  const auto base = enter(*state_, group_after_commit(*state_, bytes), admitted, now);
  if (!base) return std::unexpected(base.error());
  return SenderKeys(++state_->keys_made, *base);
}

Result<SenderKeys> Session::take_welcome(std::string_view bytes, const Users& admitted, Time now) {
  const auto base = enter(*state_, group_after_welcome(*state_, bytes), admitted, now);
  if (!base) return std::unexpected(base.error());
  return SenderKeys(++state_->keys_made, *base);
}

void Session::send_with(SenderKeys&& keys) {
  const auto base = std::move(keys.base_);
  // A new Encryptor starts its nonces over, so the same base must not get a second one. Moving
  // base_ out makes a second call with the same keys return here.
  if (!base || keys.number_ <= state_->keys_in_use) return;
  state_->keys_in_use = keys.number_;
  state_->encryptor.emplace(*base);
}

std::optional<uint64_t> Session::epoch() const {
  return state_->group.transform([](const mls::Group& group) { return group.context.epoch; });
}

std::vector<UserId> Session::members() const {
  return state_->group ? members_of(*state_->group) : std::vector<UserId>();
}

bool Session::is_ready() const {
  return state_->is_ready;
}

bool Session::can_send() const {
  return state_->encryptor.has_value();
}

std::string Session::epoch_authenticator() const {
  return state_->group ? std::string(state_->group->secrets.authenticator) : "";
}

Result<std::string> Session::encrypt(Codec codec, std::string_view frame) {
  if (state_->encryptor)
    if (auto encrypted = state_->encryptor->encrypt_frame(codec, frame)) return std::move(*encrypted);
  return refused(codec == Codec::Opus ? "DAVE audio encryption failed" : "DAVE H264 encryption failed");
}

Result<std::string> Session::decrypt(UserId sender, std::string_view frame, Time now) {
  // There is no entry for ourselves, nor for anybody before the first epoch, so those frames fail
  // like any that don't open.
  if (const auto found = state_->decryptors.find(sender); found != state_->decryptors.end())
    if (auto plain = found->second.decrypt_frame(frame, now)) return std::move(*plain);
  return refused("DAVE decryption failed");
}

}
