#pragma once

#include <bit>
#include <cstdint>

// A full binary tree in an array (RFC 9420, appendix C): leaves at the even places, each parent between its subtrees.
namespace voice::mls {

using NodeIndex = uint32_t;

constexpr NodeIndex node_of(uint32_t leaf) {
  return 2 * leaf;
}
constexpr int level_of(NodeIndex node) {
  return std::countr_one(node);
}
constexpr bool is_leaf(NodeIndex node) {
  return level_of(node) == 0;
}
constexpr NodeIndex root_of(uint32_t leaf_count) {
  return leaf_count - 1;
}

constexpr NodeIndex left_of(NodeIndex parent) {
  return parent - (1u << (level_of(parent) - 1));
}
constexpr NodeIndex right_of(NodeIndex parent) {
  return parent + (1u << (level_of(parent) - 1));
}

constexpr NodeIndex sibling_of(NodeIndex node) {
  return node ^ (2u << level_of(node));
}
constexpr NodeIndex parent_of(NodeIndex node) {
  return (node + sibling_of(node)) / 2;
}

// A node is in its own subtree, too.
constexpr bool lies_under(NodeIndex node, NodeIndex top) {
  return node >> (level_of(top) + 1) == top >> (level_of(top) + 1) && level_of(node) <= level_of(top);
}

}
