#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "discord/model/badge.h"

namespace ui::badges {

// The owned badges as the profile is to show them, by id. The staff's is always first, and isn't in these lists.
struct BadgeOrder {
  std::vector<uint32_t> shown, hidden;

  static BadgeOrder of(std::span<const discord::model::Badge>);
  bool is_hidden(uint32_t id) const;
  void move(uint32_t id, size_t place);  // among the shown ones; past their end: last
  void toggle_hidden(uint32_t id);
  void apply(std::vector<discord::model::Badge>&) const;  // so that of() gives this
  bool operator==(const BadgeOrder&) const = default;
};

}
