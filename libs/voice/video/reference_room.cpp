#include "voice/video/reference_room.h"

#include <algorithm>

namespace voice::video {

bool ReferenceRoom::holds(const void* decoder, uint64_t pixels) {
  constexpr uint64_t MOST = 100'000'000;  // 16 cameras of 1280 x 720 with five frames each
  const std::lock_guard lock(mutex_);
  auto own = std::ranges::find(claims_, decoder, &Claim::decoder);
  if (own == claims_.end() || own->pixels != pixels) {
    if (own != claims_.end()) claims_.erase(own);
    own = claims_.insert(std::ranges::upper_bound(claims_, pixels, {}, &Claim::pixels), {decoder, pixels});
  }
  uint64_t all = 0;
  for (auto claim = claims_.begin(); claim <= own; ++claim) all += claim->pixels;
  return all <= MOST;
}

void ReferenceRoom::leave(const void* decoder) {
  const std::lock_guard lock(mutex_);
  std::erase_if(claims_, [&](const Claim& claim) { return claim.decoder == decoder; });
}

}
