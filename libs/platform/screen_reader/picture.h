#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "platform/screen_reader/tree.h"

namespace screen_reader {

// An accessibility tree with an index for finding nodes and their children.
class Picture {
 public:
  Picture() = default;
  explicit Picture(Tree);

  const Tree& tree() const { return tree_; }
  const Node& node(uint32_t place) const { return tree_.nodes[place]; }
  std::optional<uint32_t> find(uint64_t id) const;
  std::span<const uint32_t> children(uint32_t place) const;
  int index_in_parent(uint32_t place) const;
  uint32_t at(int x, int y, uint32_t within) const;  // the foremost node there

 private:
  Tree tree_;
  std::unordered_map<uint64_t, uint32_t> places_;
  std::vector<uint32_t> children_, first_child_, index_;  // the children of all nodes, parent by parent
};

}
