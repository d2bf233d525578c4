/*
 * Renews the keys on a committer's path and hands the secrets behind them to the other members.
 * make_path draws one random secret, derives a chain of path secrets up to the root, and seals
 * each to the nodes beside the path. take_path checks and merges the public half, opens the one
 * ciphertext meant for this member, and derives the rest of the chain. Both end with the same
 * commit secret, provided that both use the same tree, context and list of added leaves.
 */
#include "voice/mls/tree_kem.h"

#include <algorithm>

#include "voice/mls/crypto.h"
#include "voice/mls/key_package.h"

namespace voice::mls {
namespace {

KeyPair node_keys(const Secret& path_secret) {
  return derive_key_pair(derive_secret(path_secret, "node"));
}

// Sealing is bound to the context, so both sides must already have put the new tree hash into it;
// otherwise nothing opens.
Envelope envelope_for(const GroupContext& context) {
  return {"UpdatePathNode", encode(context)};
}

// Keeps the order of the resolution, because the n-th ciphertext of a step belongs to the n-th
// node here.
std::vector<NodeIndex> receivers(const Tree& tree, const PathStep& step, std::span<const LeafIndex> added) {
  std::vector<NodeIndex> nodes = tree.resolution(step.copath);
  for (const LeafIndex leaf : added) std::erase(nodes, node_of(leaf));
  return nodes;
}

// The sender must be a member. All checks but that of the parent hash come before the first change
// to the tree.
Result<void> merge_path(Tree& tree, std::string_view group_id, LeafIndex sender, const UpdatePath& path) {
  const LeafNode& before = *tree.leaf(sender);
  if (path.leaf.source != LeafNode::FromCommit) return refused("the path's leaf is not from a commit");
  if (path.leaf.credential != before.credential || path.leaf.signature_key != before.signature_key)
    return refused("the committer became somebody else");
  if (auto checked = check(path.leaf, group_id, sender); !checked) return checked;
  // set_path asserts this length and open_path_secret indexes by it, so a wrong one has to be
  // refused here.
  if (path.nodes.size() != tree.filtered_path(sender).size()) return refused("the path has a wrong length");

  std::vector<std::string> keys;
  for (const UpdatePathNode& node : path.nodes) keys.push_back(node.encryption_key);
  if (!std::ranges::all_of(keys, is_point)) return refused("the path has a bad key");
  // Must run before set_path, after which the tree holds the new keys itself. A blank node gives
  // an empty key, which matches none of the path's keys, as these are points.
  for (NodeIndex node = 0; node < node_of(tree.leaf_count()); ++node)
    if (const auto old = tree.encryption_key(node); old == path.leaf.encryption_key || std::ranges::count(keys, old))
      return refused("the path has a key that is not new");

  if (tree.set_path(sender, keys) != path.leaf.parent_hash) return refused("the path has a wrong parent hash");
  tree.set_leaf(sender, path.leaf);
  return {};
}

Result<Secret> open_path_secret(const Tree& tree, const TreeKeys& keys, const GroupContext& context, LeafIndex sender,
                                const UpdatePath& path, std::span<const LeafIndex> added) {
  std::optional<std::string> opened;
  const std::vector<PathStep> steps = tree.filtered_path(sender);
  // Goes on after the own ciphertext is found, so that a wrong number of ciphertexts is noticed at
  // every step and not only at the one that concerns this member.
  for (size_t step = 0; step < steps.size(); ++step) {
    const std::vector<NodeIndex> nodes = receivers(tree, steps[step], added);
    const std::vector<HpkeCiphertext>& sealed = path.nodes[step].encrypted_path_secret;
    if (sealed.size() != nodes.size()) return refused("the path leaves somebody out");
    const auto own = std::ranges::find_if(nodes, [&](NodeIndex node) { return keys.pairs.contains(node); });
    if (own != nodes.end()) opened = envelope_for(context).open(keys.pairs.at(*own), sealed[own - nodes.begin()]);
  }
  // The size is checked before the bytes go into a Secret, which holds no more than 32. Nothing
  // was opened if this member has no key beside the path.
  if (!opened || opened->size() != HASH_SIZE) return refused("the path's secret doesn't open");
  const Secret secret(*opened);
  wipe(*opened);
  return secret;
}

// Compares with the merged tree. A node that became blank has an empty key there, so its pair goes
// as well.
void forget_replaced_keys(const Tree& tree, TreeKeys& keys) {
  std::erase_if(keys.pairs, [&](const auto& own) { return tree.encryption_key(own.first) != own.second.public_key; });
}

}

MadePath make_path(Tree& tree, TreeKeys& keys, GroupContext& context, const SigningKey& signing_key,
                   std::span<const LeafIndex> added) {
  MadePath made;
  const std::vector<PathStep> steps = tree.filtered_path(keys.leaf);
  // Drops all earlier private keys of the committer, since every node on its path gets a new key
  // or becomes blank.
  keys.pairs = {{node_of(keys.leaf), generate_key_pair()}};
  std::vector<std::string> public_keys;
  Secret secret = random_secret();
  // For leaf 0 in a full tree of four, node 1 gets the random secret, node 3 the one derived from
  // it, and the next is the commit secret. Without any steps, the random secret itself is the
  // commit secret.
  for (const PathStep& step : steps) {
    made.path_secrets[step.node] = secret;
    keys.pairs[step.node] = node_keys(secret);
    public_keys.push_back(keys.pairs[step.node].public_key);
    secret = derive_secret(secret, "path");
  }
  made.commit_secret = secret;

  // The order is fixed: set_path yields the parent hash, the leaf's signature covers it, the tree
  // hash covers the signed leaf, and the envelope below covers the tree hash.
  LeafNode& leaf = made.path.leaf = *tree.leaf(keys.leaf);
  leaf.encryption_key = keys.pairs[node_of(keys.leaf)].public_key;
  leaf.source = LeafNode::FromCommit;
  leaf.parent_hash = tree.set_path(keys.leaf, public_keys);
  sign(leaf, signing_key, context.group_id, keys.leaf);
  tree.set_leaf(keys.leaf, leaf);
  context.tree_hash = tree.hash();

  const Envelope envelope = envelope_for(context);
  for (const PathStep& step : steps) {
    UpdatePathNode& node = made.path.nodes.emplace_back();
    node.encryption_key = keys.pairs[step.node].public_key;
    // If only added members are beside a step, it carries its public key and no ciphertext. The
    // receiver expects the same count.
    for (const NodeIndex receiver : receivers(tree, step, added))
      node.encrypted_path_secret.push_back(envelope.seal(tree.encryption_key(receiver), made.path_secrets[step.node]));
  }
  return made;
}

Result<Secret> take_path(Tree& tree, TreeKeys& keys, GroupContext& context, LeafIndex sender, const UpdatePath& path,
                         std::span<const LeafIndex> added) {
  if (auto merged = merge_path(tree, context.group_id, sender, path); !merged) return std::unexpected(merged.error());
  context.tree_hash = tree.hash();
  // Comes after the merge, which decides which keys are stale, and before the search for a key
  // that opens the path.
  forget_replaced_keys(tree, keys);
  const auto secret = open_path_secret(tree, keys, context, sender, path, added);
  return secret ? take_path_secret(tree, keys, sender, *secret) : secret;
}

Result<Secret> take_path_secret(const Tree& tree, TreeKeys& keys, LeafIndex sender, Secret secret) {
  for (const PathStep& step : tree.filtered_path(sender)) {
    // Steps below the common ancestor are not ours to know. If leaf 0 commits, leaf 3 of four
    // skips node 1 and starts with the given secret at node 3.
    if (!lies_under(node_of(keys.leaf), step.node)) continue;
    const KeyPair& pair = keys.pairs[step.node] = node_keys(secret);
    // Stops a committer who publishes one key but sends the secret of another. The wrong pair is
    // already in `keys` by then.
    if (pair.public_key != tree.encryption_key(step.node)) return refused("a path secret doesn't fit its node");
    secret = derive_secret(secret, "path");
  }
  return secret;
}

// Climbs from the first leaf until the second lies below: for leaves 1 and 2, from node 2 by 1 to
// 3. Equal leaves give the leaf's own node.
NodeIndex common_ancestor(LeafIndex one, LeafIndex other) {
  NodeIndex node = node_of(one);
  while (!lies_under(node_of(other), node)) node = parent_of(node);
  return node;
}

}
