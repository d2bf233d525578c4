#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <vector>

#include "discord/model/badge.h"

namespace discord::model {

// The order in which a profile shows the owned badges, by id. The staff badge is always first, and isn't in here.
struct BadgeOrder {
  std::vector<uint32_t> ids;  // a hidden one keeps its place among them
  std::set<uint32_t> hidden;

  static BadgeOrder of(std::span<const Badge>);
  bool is_hidden(uint32_t id) const { return hidden.contains(id); }
  std::vector<uint32_t> shown_ids() const { return those(false); }
  std::vector<uint32_t> hidden_ids() const { return those(true); }

  void drop(uint32_t id, size_t place);  // `place` is among the shown ones; the hidden ones go to the end
  void move_to_front(uint32_t id);
  void move_to_back(uint32_t id);
  void toggle_hidden(uint32_t id);

  void apply(std::vector<Badge>&) const;  // so that of(badges) returns this order
  bool operator==(const BadgeOrder&) const = default;

 private:
  std::vector<uint32_t> those(bool are_hidden) const;
};

// Applies the user's changes from `before` to `edited` to the order as it is now.
BadgeOrder merged(const BadgeOrder& before, const BadgeOrder& edited, BadgeOrder now);

}
