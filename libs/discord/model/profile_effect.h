#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace json {
class Reader;
}

namespace discord::model {

struct EffectLayer {
  std::string picture;
  double start = 0, duration = 0, pause = 0;  // milliseconds
  bool repeats = false;
  int64_t height = 0;  // the lowest is painted first
  float x = 0, y = 0;
};

// The animation that plays over a profile.
struct ProfileEffect {
  std::vector<EffectLayer> layers;
  std::string still;
  bool is_still_in_background = false;
};

bool read(json::Reader&, ProfileEffect&);  // from a product of the shop: its first item that has effects

}
