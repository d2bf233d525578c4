#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "voice/mls/secret.h"

namespace voice::e2ee {

// One sender's keys in one epoch: a key for each generation, which is 2^24 frames.
class HashRatchet {
 public:
  explicit HashRatchet(const mls::Secret& base) : next_secret_(base) {}

  std::optional<mls::Secret> key_for_generation(uint32_t);  // none: erased, and gone for good
  void erase(uint32_t generation) { keys_.erase(generation); }

 private:
  mls::Secret next_secret_;
  uint32_t next_generation_ = 0;
  std::map<uint32_t, mls::Secret> keys_;
};

inline constexpr int GENERATION_SHIFT = 24;

// A nonce holds only the low 8 bits of its generation. Returns the first generation from `oldest` on that has them.
constexpr uint32_t generation_of(uint32_t nonce, uint32_t oldest) {
  return oldest + uint8_t((nonce >> GENERATION_SHIFT) - oldest);
}

}
