/*
 * Carries a group from epoch to epoch: founding, joining by a welcome, checking external
 * proposals, and making or taking commits. Proposals pass check_proposal first; commits then name
 * them by reference. A commit is worked out on a copy of the group, so a refusal leaves the
 * current one unchanged and the caller decides when to put the returned group in its place. Maker
 * and taker run the same steps, and the confirmation tag shows whether they reached the same
 * secrets.
 */
#include "voice/mls/group.h"

#include <algorithm>

#include "voice/mls/framing.h"
#include "voice/mls/signing_key.h"
#include "voice/mls/welcome.h"

namespace voice::mls {
namespace {

constexpr std::string_view INFO_LABEL = "GroupInfoTBS";

// The next epoch, once the proposals are applied.
struct Draft {
  Group group;
  // Runs parallel to packages: added[i] is the leaf given to packages[i].
  std::vector<LeafIndex> added;
  // These point into the caller's proposals, which must outlive the draft.
  std::vector<const KeyPackage*> packages;  // of the added
};

bool is_for(const Group& group, const FramedContent& content) {
  return content.group_id == group.context.group_id && content.epoch == group.context.epoch;
}

// Removals go first, whatever the order of the proposals, so the adds meet a tree whose leaves are
// already freed. Adds keep their relative order, which all members must share to give newcomers
// the same leaves.
Result<Draft> apply_proposals(const Group& group, std::span<const Proposal* const> proposals, LeafIndex committer) {
  Draft draft{.group = group};
  Tree& tree = draft.group.tree;
  for (const Proposal* proposal : proposals) {
    const Remove* remove = std::get_if<Remove>(proposal);
    if (!remove) continue;
    if (remove->leaf == group.keys.leaf) return refused("this member is removed");
    // A second removal of one leaf ends here too, as the first has left it blank.
    if (remove->leaf == committer || !tree.leaf(remove->leaf)) return refused("a leaf can't be removed");
    tree.remove(remove->leaf);
  }
  for (const Proposal* proposal : proposals) {
    const Add* add = std::get_if<Add>(proposal);
    if (!add) continue;
    draft.added.push_back(tree.add(add->key_package.leaf));
    draft.packages.push_back(&add->key_package);
  }
  ++draft.group.context.epoch;
  return draft;
}

// Derives the epoch's secrets, and returns the confirmation tag that proves them.
std::string enter_epoch(Group& group, const Secret& joiner) {
  const std::string& confirmed = group.context.confirmed_transcript_hash;
  group.secrets = epoch_secrets(joiner, group.context);
  std::string tag = mac(group.secrets.confirmation_key, confirmed);
  group.interim_transcript_hash = interim_transcript_hash(confirmed, tag);
  return tag;
}

// Adds the commit to the transcript, and returns the joiner secret.
Secret record_commit(Group& next, const PublicMessage& commit, const Secret& commit_secret) {
  next.context.confirmed_transcript_hash = confirmed_transcript_hash(next.interim_transcript_hash, commit);
  return joiner_secret(next.secrets.init, commit_secret, next.context);
}

Welcome make_welcome(const Draft& draft, const MadePath& path, const Secret& joiner, const std::string& tag,
                     const SigningKey& key) {
  const Group& next = draft.group;
  GroupInfo info{next.context, {{RATCHET_TREE, encode(next.tree)}}, tag, next.keys.leaf, {}};
  info.signature = key.sign(INFO_LABEL, to_be_signed(info));
  std::vector<Newcomer> newcomers;
  // A newcomer gets the path secret of the lowest node above both itself and the committer, from
  // which it can derive those further up. With four leaves, committer 0 meets leaf 1 one level up,
  // but leaf 2 only at the root.
  for (size_t i = 0; i < draft.added.size(); ++i)
    newcomers.push_back({draft.packages[i], path.path_secrets.at(common_ancestor(next.keys.leaf, draft.added[i]))});
  return seal_welcome(info, joiner, newcomers);
}

Result<Tree> checked_tree(const GroupInfo& info) {
  const std::string* bytes = find_extension(info.extensions, RATCHET_TREE);
  auto tree = bytes ? decode<Tree>(*bytes) : std::nullopt;
  if (!tree) return refused("the welcome has no readable tree");
  const LeafNode* signer = tree->leaf(info.signer);
  // The signer's key comes from the very tree being checked. Comparing the tree's hash with the
  // signed context afterwards is what ties the two together.
  if (!signer || !verify(signer->signature_key, INFO_LABEL, to_be_signed(info), info.signature))
    return refused("the group info has a wrong signature");
  if (tree->hash() != info.context.tree_hash) return refused("the tree is not the group's");
  if (auto checked = tree->check(info.context.group_id); !checked) return std::unexpected(checked.error());
  return std::move(*tree);
}

std::optional<LeafIndex> find_leaf(const Tree& tree, const LeafNode& wanted) {
  // The key is compared first, so a leaf is dereferenced only where the key matches. The encodings
  // then make sure that the rest of the leaf is unchanged as well.
  for (LeafIndex index = 0; index < tree.leaf_count(); ++index)
    if (tree.encryption_key(node_of(index)) == wanted.encryption_key && encode(*tree.leaf(index)) == encode(wanted))
      return index;
  return {};
}

Result<void> check_committer(const Group& group, const PublicMessage& message) {
  const Sender& sender = message.content.sender;
  if (!is_for(group, message.content)) return refused("the commit is for another group or epoch");
  // A member's own commit is refused here, since its maker already holds the next group from
  // make_commit. The test for a leaf also allows the signature check below to dereference it.
  if (sender.type != Sender::Member || !group.tree.leaf(sender.index) || sender.index == group.keys.leaf)
    return refused("the commit is not from another member");
  if (!is_same_tag(message.membership_tag, membership_tag(message, group.secrets.membership_key, group.context)))
    return refused("the commit has a wrong membership tag");
  if (!is_signed_by(message, group.tree.leaf(sender.index)->signature_key, group.context))
    return refused("the commit has a wrong signature");
  return {};
}

// Keeps the commit's order. The pointers lead into known, so comparing addresses is enough to find
// a proposal named twice.
Result<std::vector<const Proposal*>> proposals_of(const Commit& commit, std::span<const CheckedProposal> known) {
  std::vector<const Proposal*> named;
  for (const std::string& reference : commit.references) {
    const auto found = std::ranges::find(known, reference, &CheckedProposal::reference);
    if (found == known.end() || std::ranges::count(named, &found->proposal))
      return refused("the commit names an unknown proposal, or one twice");
    named.push_back(&found->proposal);
  }
  return named;
}

Result<Secret> take_commit_secret(Draft& draft, const Commit& commit, LeafIndex committer) {
  Group& next = draft.group;
  // The added leaves are passed along because the path is not encrypted to them; they get their
  // path secret from the welcome.
  if (commit.path) return take_path(next.tree, next.keys, next.context, committer, *commit.path, draft.added);
  // Only a commit made up entirely of adds may lack a path. Two adds and one removal give 2 added
  // leaves for 3 references and are refused, as is a commit without proposals.
  if (draft.added.empty() || draft.added.size() != commit.references.size()) return refused("the commit needs a path");
  next.context.tree_hash = next.tree.hash();
  return zero_secret();
}

}

// The founder takes leaf 0, which is also node 0, hence the key pair stored under 0. The external
// sender goes into the group context, where check_proposal looks it up and from where newcomers
// receive it.
Group found_group(std::string id, const OwnKeyPackage& own, const ExternalSender& sender) {
  Group group{.context = {.group_id = std::move(id), .extensions = {{EXTERNAL_SENDERS, encode(std::vector{sender})}}},
              .keys = {.pairs = {{0, own.encryption}}}};
  group.tree.add(own.package.leaf);
  group.context.tree_hash = group.tree.hash();
  // Nobody else has to derive this first epoch, so its joiner secret can be random.
  enter_epoch(group, random_secret());
  return group;
}

Result<Group> join_group(const Welcome& welcome, const OwnKeyPackage& own) {
  const auto opened = open_welcome(welcome, own.package, own.init);
  if (!opened) return std::unexpected(opened.error());
  const GroupInfo& info = opened->info;
  if (info.context.cipher_suite != CIPHER_SUITE) return refused("the group is of another cipher suite");
  auto tree = checked_tree(info);
  if (!tree) return std::unexpected(tree.error());
  const auto leaf = find_leaf(*tree, own.package.leaf);
  // The welcome's signer must be someone else, because a newcomer can't have made the commit that
  // added it.
  if (!leaf || *leaf == info.signer) return refused("the tree has no place for this member");

  Group group{.context = info.context, .tree = std::move(*tree), .keys = {*leaf, {{node_of(*leaf), own.encryption}}}};
  // Absent if the commit had no path.
  if (opened->path_secret)
    if (const auto taken = take_path_secret(group.tree, group.keys, info.signer, *opened->path_secret); !taken)
      return std::unexpected(taken.error());
  // The call also fills in the group's secrets. A different tag means that the joiner secret or
  // the context is not the one the committer had.
  if (!is_same_tag(enter_epoch(group, opened->joiner), info.confirmation_tag))
    return refused("the welcome has a wrong confirmation tag");
  return group;
}

// A missing or unreadable extension gives an empty list, and check_proposal then refuses all
// proposals, as no index is in range.
std::vector<ExternalSender> external_senders(const Group& group) {
  const std::string* bytes = find_extension(group.context.extensions, EXTERNAL_SENDERS);
  if (!bytes) return {};
  return decode<std::vector<ExternalSender>>(*bytes).value_or(std::vector<ExternalSender>());
}

Result<CheckedProposal> check_proposal(const Group& group, const PublicMessage& message) {
  const Sender& sender = message.content.sender;
  const Proposal* proposal = std::get_if<Proposal>(&message.content.body);
  const std::vector<ExternalSender> senders = external_senders(group);
  // The index is tested before it is used to look up the sender's key.
  if (!proposal || sender.type != Sender::External || sender.index >= senders.size())
    return refused("it is no proposal of an external sender");
  if (!is_for(group, message.content)) return refused("the proposal is for another group or epoch");
  if (!is_signed_by(message, senders[sender.index].signature_key, group.context))
    return refused("the proposal has a wrong signature");
  if (const Add* add = std::get_if<Add>(proposal))
    if (auto checked = check(add->key_package); !checked) return std::unexpected(checked.error());
  // Holds its own copy of the proposal, so the message may go away.
  return CheckedProposal{proposal_reference(message), *proposal};
}

// The group passed in stays in its epoch. The result holds the next one, for the caller to adopt
// if this commit is the one that counts.
Result<MadeCommit> make_commit(const Group& group, std::span<const CheckedProposal> all, const SigningKey& key) {
  Commit commit;
  std::vector<const Proposal*> proposals;
  for (const CheckedProposal& checked : all) {
    commit.references.push_back(checked.reference);
    proposals.push_back(&checked.proposal);
  }
  auto draft = apply_proposals(group, proposals, group.keys.leaf);
  if (!draft) return std::unexpected(draft.error());
  Group& next = draft->group;
  if (auto unique = next.tree.check_unique_keys(); !unique) return std::unexpected(unique.error());

  MadePath path = make_path(next.tree, next.keys, next.context, key, draft->added);
  commit.path = std::move(path.path);
  // Signed with the old context, since receivers check the commit while they are still in that
  // epoch.
  PublicMessage message =
      sign({group.context.group_id, group.context.epoch, {Sender::Member, group.keys.leaf}, {}, std::move(commit)}, key,
           group.context);
  // The order matters from here. The transcript needs the signed message, the confirmation tag
  // needs the transcript, and the membership tag covers the confirmation tag, with the old epoch's
  // key.
  const Secret joiner = record_commit(next, message, path.commit_secret);
  message.confirmation_tag = enter_epoch(next, joiner);
  message.membership_tag = membership_tag(message, group.secrets.membership_key, group.context);

  std::optional<Welcome> welcome;
  // Must come before the return, which moves the next group out of the draft.
  if (!draft->added.empty()) welcome = make_welcome(*draft, path, joiner, message.confirmation_tag, key);
  return MadeCommit{std::move(message), std::move(welcome), std::move(next)};
}

Result<Group> take_commit(const Group& group, const PublicMessage& message, std::span<const CheckedProposal> known) {
  const Commit* commit = std::get_if<Commit>(&message.content.body);
  if (!commit) return refused("it is no commit");
  if (auto checked = check_committer(group, message); !checked) return std::unexpected(checked.error());
  const LeafIndex committer = message.content.sender.index;
  const auto named = proposals_of(*commit, known);
  if (!named) return std::unexpected(named.error());
  auto draft = apply_proposals(group, *named, committer);
  if (!draft) return std::unexpected(draft.error());

  const auto commit_secret = take_commit_secret(*draft, *commit, committer);
  if (!commit_secret) return std::unexpected(commit_secret.error());
  Group& next = draft->group;
  // Comes after the path as well as the proposals, because both bring new keys into the tree.
  if (auto unique = next.tree.check_unique_keys(); !unique) return std::unexpected(unique.error());
  // The innermost call runs first and still uses the old epoch's secrets; enter_epoch then
  // replaces them. Equal tags show that this member derived the same epoch as the committer.
  if (!is_same_tag(enter_epoch(next, record_commit(next, message, *commit_secret)), message.confirmation_tag))
    return refused("the commit has a wrong confirmation tag");
  return std::move(next);
}

}
