/*
 * Derives generations in order and keeps each key until erase(), so asking for a later one also
 * stores those it passes.
 */
#include "voice/e2ee/hash_ratchet.h"

#include "voice/mls/crypto.h"
#include "voice/mls/wire.h"

namespace voice::e2ee {

std::optional<mls::Secret> HashRatchet::key_for_generation(uint32_t generation) {
  for (; next_generation_ <= generation; ++next_generation_) {
    const std::string context = mls::encode(next_generation_);
    keys_[next_generation_] = mls::expand_with_label(next_secret_, "key", context, mls::KEY_SIZE);
    // Replaces the secret behind this key, so an erased key can't come back.
    next_secret_ = mls::expand_with_label(next_secret_, "secret", context, mls::HASH_SIZE);
  }
  const auto found = keys_.find(generation);
  if (found == keys_.end()) return {};
  return found->second;
}

}
