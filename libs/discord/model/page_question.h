#pragma once

#include <cstdint>
#include <optional>

#include "discord/model/snowflake.h"

namespace discord::model {

// Which messages of a channel are asked for: fifty before or after one, a hundred around one, or the newest fifty.
struct PageQuestion {
  std::optional<Snowflake> before, after, around;
  uint32_t number = 0;  // tells the awaited answer from one that comes too late; 0: nobody asked

  bool is_for_newest() const { return !before && !after && !around; }
};

}
