#pragma once

#include <cstdint>
#include <optional>

#include "app/wishes/wish.h"

namespace app::wishes {

// The user's own badges, in place of the profile that was open.
struct OpenBadgePage {
  std::optional<uint32_t> badge{};
  void operator()(App&) const;
};

}
