#pragma once

#include <cstdint>
#include <optional>

#include "discord/model/snowflake.h"

namespace discord::model {

// Which fifty messages of a channel are asked for: those before one or after one, else the newest.
struct PageQuestion {
  std::optional<Snowflake> before, after;
  uint32_t number = 0;  // tells an answer that is awaited from one that comes too late; 0: nobody asked
};

}
