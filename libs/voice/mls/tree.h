#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/result.h"
#include "voice/mls/messages.h"
#include "voice/mls/tree_math.h"

// The public half of the ratchet tree (RFC 9420, 4 and 7). Copies are cheap: they share their nodes.
namespace voice::mls {

// A node of a filtered direct path, with its child that is not on the path.
struct PathStep {
  NodeIndex node, copath;
};

class Tree {
 public:
  uint32_t leaf_count() const { return uint32_t(nodes_.size() + 1) / 2; }  // blank ones too: a power of two
  const LeafNode* leaf(LeafIndex) const;                                   // null: blank, or beyond the tree
  const ParentNode* parent(NodeIndex) const;
  std::string_view encryption_key(NodeIndex) const;  // empty: blank, or beyond the tree

  std::vector<NodeIndex> resolution(NodeIndex) const;
  std::vector<PathStep> filtered_path(LeafIndex) const;  // upwards

  std::string hash() const { return hash(root_of(leaf_count())); }
  std::string hash(NodeIndex, std::span<const LeafIndex> without = {}) const;

  LeafIndex add(LeafNode);  // at the leftmost blank
  void remove(LeafIndex);

  // Gives the leaf's filtered path these keys, and returns the parent hash that the leaf must then carry.
  std::string set_path(LeafIndex, std::span<const std::string> keys);
  void set_leaf(LeafIndex, LeafNode);

  Result<void> check_unique_keys() const;
  Result<void> check(std::string_view group_id) const;  // all that a new member must check

  friend void read(Reader&, Tree&);
  friend void write(Writer&, const Tree&);

 private:
  using Node = std::variant<LeafNode, ParentNode>;

  std::vector<NodeIndex> direct_path(LeafIndex) const;
  std::string parent_hash(NodeIndex, NodeIndex copath) const;
  bool is_vouched_for_by(NodeIndex, NodeIndex child) const;
  bool has_sound_unmerged_leaves(NodeIndex) const;

  std::vector<std::shared_ptr<const Node>> nodes_{1};  // null: blank
};

}
