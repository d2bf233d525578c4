/*
 * Keeps the tree as an array of shared nodes, with a null pointer for a blank one. The array
 * always has 2n - 1 places for n leaves, n being a power of two, which the index arithmetic relies
 * on. Trees share nodes, so a change puts a new node in place and never writes to an old one.
 * Membership changes blank or annotate the nodes above a leaf, a commit refills them by set_path,
 * and hashes are computed anew on each call.
 */
#include "voice/mls/tree.h"

#include <algorithm>
#include <cassert>
#include <set>

#include "voice/mls/crypto.h"
#include "voice/mls/key_package.h"

namespace voice::mls {
namespace {

constexpr uint8_t LEAF = 1, PARENT = 2, BLANK = 0, PRESENT = 1;
constexpr size_t MOST_NODES = 2047;  // that are read: a blank one costs its sender only a byte

}

const LeafNode* Tree::leaf(LeafIndex index) const {
  return index < leaf_count() ? std::get_if<LeafNode>(nodes_[node_of(index)].get()) : nullptr;
}

const ParentNode* Tree::parent(NodeIndex node) const {
  return node < nodes_.size() ? std::get_if<ParentNode>(nodes_[node].get()) : nullptr;
}

// The view points into the node, so it lasts only as long as some tree still holds that node.
std::string_view Tree::encryption_key(NodeIndex node) const {
  if (node >= nodes_.size() || !nodes_[node]) return {};
  return std::visit([](const auto& held) { return std::string_view(held.encryption_key); }, *nodes_[node]);
}

// The fewest held nodes that together cover all members below. With four leaves, a blank root, a
// held node 1 with leaf 1 unmerged, and leaf 2 alone on the right, node 3 resolves to 1, 2, 4. The
// order counts, since the ciphertexts of a path are matched to it by position.
std::vector<NodeIndex> Tree::resolution(NodeIndex node) const {
  std::vector<NodeIndex> found;
  if (nodes_[node]) {
    found.push_back(node);
    if (const ParentNode* held = parent(node))
      for (const LeafIndex unmerged : held->unmerged_leaves) found.push_back(node_of(unmerged));
  } else if (!is_leaf(node)) {
    found = resolution(left_of(node));
    std::ranges::copy(resolution(right_of(node)), std::back_inserter(found));
  }
  return found;
}

// Without the leaf itself but with the root: for leaf 2 of four, nodes 5 and 3. A tree of one leaf
// has an empty path.
std::vector<NodeIndex> Tree::direct_path(LeafIndex index) const {
  std::vector<NodeIndex> path;
  for (NodeIndex node = node_of(index); node != root_of(leaf_count());) path.push_back(node = parent_of(node));
  return path;
}

// Leaves out a parent if nobody is below its other child. With only leaves 0 and 2 of four held,
// leaf 0 skips node 1, as node 2 is blank, and keeps node 3 with copath 5.
std::vector<PathStep> Tree::filtered_path(LeafIndex index) const {
  std::vector<PathStep> path;
  for (NodeIndex node = node_of(index); node != root_of(leaf_count()); node = parent_of(node))
    if (!resolution(sibling_of(node)).empty()) path.push_back({parent_of(node), sibling_of(node)});
  return path;
}

// Leaves in `without` count as blank and also vanish from the unmerged lists, as if they had never
// been added.
std::string Tree::hash(NodeIndex node, std::span<const LeafIndex> without) const {
  const auto is_left_out = [&](LeafIndex index) { return std::ranges::count(without, index); };
  if (is_leaf(node)) {
    const LeafIndex index = node / 2;
    const LeafNode* held = is_left_out(index) ? nullptr : leaf(index);
    return mls::hash(held ? encode(LEAF, index, PRESENT, *held) : encode(LEAF, index, BLANK));
  }
  std::optional<ParentNode> held;
  // Works on a copy, since the node itself may belong to other trees.
  if (parent(node)) std::erase_if(held.emplace(*parent(node)).unmerged_leaves, is_left_out);
  return mls::hash(encode(PARENT, held, hash(left_of(node), without), hash(right_of(node), without)));
}

// A parent hash covers the other subtree as it was when the node got its key: without the members that were added
// since.
std::string Tree::parent_hash(NodeIndex node, NodeIndex copath) const {
  const ParentNode& held = *parent(node);
  return mls::hash(encode(held.encryption_key, held.parent_hash, hash(copath, held.unmerged_leaves)));
}

LeafIndex Tree::add(LeafNode added) {
  LeafIndex index = 0;
  while (leaf(index)) ++index;
  // A full tree doubles: 7 nodes become 15, and 4 leaves become 8. Old nodes keep their indices,
  // and the old root becomes the left child of a blank new one.
  if (index == leaf_count()) nodes_.resize(2 * nodes_.size() + 1);
  set_leaf(index, std::move(added));
  // The newcomer knows no private key above its leaf. Listing it as unmerged makes resolution()
  // name its leaf too, so that secrets sealed to the parent also reach it.
  for (const NodeIndex node : direct_path(index)) {
    if (!parent(node)) continue;
    ParentNode changed = *parent(node);
    changed.unmerged_leaves.push_back(index);
    nodes_[node] = std::make_shared<Node>(std::move(changed));
  }
  return index;
}

// The index must be that of a member. Blanking the whole path retires the keys that the member
// knew. Then the tree is halved as long as its right half is empty, say from 15 nodes to 7 and 3,
// but never below one leaf.
void Tree::remove(LeafIndex index) {
  assert(leaf(index));
  nodes_[node_of(index)] = nullptr;
  for (const NodeIndex node : direct_path(index)) nodes_[node] = nullptr;
  while (leaf_count() > 1 && resolution(right_of(root_of(leaf_count()))).empty()) nodes_.resize(nodes_.size() / 2);
}

// Takes the keys from the lowest node up, one for each step of filtered_path. Nodes of the direct
// path that were filtered out stay blank.
std::string Tree::set_path(LeafIndex index, std::span<const std::string> keys) {
  const std::vector<PathStep> path = filtered_path(index);
  assert(path.size() == keys.size());
  for (const NodeIndex node : direct_path(index)) nodes_[node] = nullptr;
  std::string above;
  // Downwards from the top, because each node stores the parent hash of the one above it. The
  // topmost stores an empty one. parent_hash reads the node from the tree, so the node must be in
  // place first.
  for (size_t step = path.size(); step-- > 0;) {
    nodes_[path[step].node] = std::make_shared<Node>(ParentNode{keys[step], above, {}});
    above = parent_hash(path[step].node, path[step].copath);
  }
  return above;
}

void Tree::set_leaf(LeafIndex index, LeafNode held) {
  nodes_[node_of(index)] = std::make_shared<Node>(std::move(held));
}

Result<void> Tree::check_unique_keys() const {
  std::set<std::string_view> encryption_keys, signature_keys;
  for (NodeIndex node = 0; node < nodes_.size(); ++node) {
    if (!nodes_[node]) continue;
    if (!encryption_keys.insert(encryption_key(node)).second) return refused("two nodes have one encryption key");
    if (is_leaf(node) && !signature_keys.insert(leaf(node / 2)->signature_key).second)
      return refused("two members have one signature key");
  }
  return {};
}

// Whether each unmerged leaf is a member below the node, named once, and unmerged at all nodes in between.
bool Tree::has_sound_unmerged_leaves(NodeIndex node) const {
  std::set<LeafIndex> seen;
  for (const LeafIndex index : parent(node)->unmerged_leaves) {
    // The order matters: only for a leaf that lies under the node does the climb below ever arrive
    // at the node.
    if (!leaf(index) || !lies_under(node_of(index), node) || !seen.insert(index).second) return false;
    for (NodeIndex between = parent_of(node_of(index)); between != node; between = parent_of(between))
      if (parent(between) && !std::ranges::count(parent(between)->unmerged_leaves, index)) return false;
  }
  return true;
}

// True: apart from members added later, the child resolves to one node, which carries this node's parent hash.
bool Tree::is_vouched_for_by(NodeIndex node, NodeIndex child) const {
  std::vector<NodeIndex> below = resolution(child);
  // Members added later never saw this node's key. If child 1 is blank and resolves to 0 and 2,
  // and leaf 1 is unmerged at the node, then only leaf 0 remains to vouch.
  for (const LeafIndex index : parent(node)->unmerged_leaves) std::erase(below, node_of(index));
  if (below.size() != 1) return false;
  const auto carried = std::visit([](const auto& held) { return held.parent_hash; }, *nodes_[below[0]]);
  return carried == parent_hash(node, sibling_of(child));
}

Result<void> Tree::check(std::string_view group_id) const {
  // From the bottom up, since resolutions rely on the unmerged leaves below.
  for (int level = 1; level <= level_of(root_of(leaf_count())); ++level)
    for (NodeIndex node = (1u << level) - 1; node < nodes_.size(); node += 2u << level) {
      // On level 1 these are nodes 1, 5, 9 and so on, on level 2 nodes 3, 11, 19. Blank parents
      // have nothing to check.
      if (!parent(node)) continue;
      if (!has_sound_unmerged_leaves(node)) return refused("a node has wrong unmerged leaves");
      if (!is_vouched_for_by(node, left_of(node)) && !is_vouched_for_by(node, right_of(node)))
        return refused("no member vouches for a node with a parent hash");
      if (!is_point(encryption_key(node))) return refused("a node has a bad encryption key");
    }
  for (LeafIndex index = 0; index < leaf_count(); ++index)
    if (const LeafNode* member = leaf(index))
      if (auto checked = mls::check(*member, group_id, index); !checked) return checked;
  return check_unique_keys();
}

void read(Reader& reader, Tree& tree) {
  auto& nodes = tree.nodes_;
  nodes.clear();
  Reader inner(reader.opaque());
  while (inner.has_more() && nodes.size() < MOST_NODES) {
    std::shared_ptr<Tree::Node> node;
    if (inner.present()) {
      const bool is_even = is_leaf(NodeIndex(nodes.size()));
      // The kind must fit the place: leaves at even indices, parents at odd ones.
      inner.require(inner.number<uint8_t>() == (is_even ? LEAF : PARENT));
      node = is_even ? std::make_shared<Tree::Node>(LeafNode{}) : std::make_shared<Tree::Node>(ParentNode{});
      std::visit([&](auto& held) { read(inner, held); }, *node);
    }
    nodes.push_back(std::move(node));
  }
  // The last node must not be blank, so that a tree has just one encoding. A list longer than
  // MOST_NODES leaves bytes unread and is refused here.
  reader.require(inner.finished() && !nodes.empty() && nodes.back());
  // Fills up with blanks to a full tree: 5 nodes become bit_ceil(6) - 1 = 7. Even an empty list
  // ends up as one blank leaf, so the array keeps its shape.
  nodes.resize(std::bit_ceil(std::max<size_t>(nodes.size(), 1) + 1) - 1);
}

// Drops the blanks at the end, which read() adds again: a tree of 7 places whose last member is
// leaf 2 is written as 5 nodes.
void write(Writer& writer, const Tree& tree) {
  std::span nodes(tree.nodes_);
  while (!nodes.empty() && !nodes.back()) nodes = nodes.first(nodes.size() - 1);
  Writer inner;
  for (const auto& node : nodes) {
    write(inner, node ? PRESENT : BLANK);
    if (!node) continue;
    write(inner, std::holds_alternative<LeafNode>(*node) ? LEAF : PARENT);
    std::visit([&](const auto& held) { write(inner, held); }, *node);
  }
  write(writer, inner.bytes);
}

}
