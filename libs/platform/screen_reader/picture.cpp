/*
 * Builds an index of a tree once, so that ids, children and positions among siblings are found
 * without searching the nodes. The children of all nodes lie in one array, and `first_child_` says
 * where each node's part begins.
 */
#include "platform/screen_reader/picture.h"

namespace screen_reader {
namespace {

bool contains(const Box& box, int x, int y) {
  // The right and bottom edges are outside, so adjacent boxes don't share a point.
  return x >= box.x && y >= box.y && x < box.x + box.width && y < box.y + box.height;
}

}

Picture::Picture(Tree tree) : tree_(std::move(tree)) {
  const auto& nodes = tree_.nodes;
  first_child_.assign(nodes.size() + 1, 0);
  index_.assign(nodes.size(), 0);
  places_.reserve(nodes.size());
  for (uint32_t place = 0; place < nodes.size(); ++place) {
    places_.emplace(nodes[place].id, place);
    // Counts the children one slot further than their parent. The count so far is also the child's
    // index among its siblings.
    if (place > 0) index_[place] = first_child_[nodes[place].parent + 1]++;
  }
  // Sums turn counts into beginnings. If node 1 is under 0, and 2 and 3 are under 1, then 0 1 2 0
  // 0 becomes 0 1 3 3 3: node 1's children are at 1 to 3.
  for (size_t place = 1; place < first_child_.size(); ++place) first_child_[place] += first_child_[place - 1];
  // Without nodes, the size minus one would wrap around.
  if (nodes.empty()) return;
  children_.resize(nodes.size() - 1);
  for (uint32_t place = 1; place < nodes.size(); ++place)
    children_[first_child_[nodes[place].parent] + index_[place]] = place;
}

std::optional<uint32_t> Picture::find(uint64_t id) const {
  const auto found = places_.find(id);
  return found == places_.end() ? std::nullopt : std::optional(found->second);
}

std::span<const uint32_t> Picture::children(uint32_t place) const {
  return std::span(children_).subspan(first_child_[place], first_child_[place + 1] - first_child_[place]);
}

int Picture::index_in_parent(uint32_t place) const {
  return int(index_[place]);
}

uint32_t Picture::at(int x, int y, uint32_t within) const {
  const auto below = children(within);
  // Later siblings lie in front, so they're tried first. Children outside their parent's box
  // aren't found, and `within` itself isn't checked.
  for (auto child = below.rbegin(); child != below.rend(); ++child)
    if (contains(node(*child).box, x, y)) return at(x, y, *child);
  return within;
}

}
