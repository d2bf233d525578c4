#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "voice/e2ee/codec.h"
#include "voice/e2ee/frame.h"
#include "voice/e2ee/hash_ratchet.h"
#include "voice/mls/crypto.h"

namespace voice::e2ee {

// This member's frames in one epoch. No nonce is used twice, not even that of a frame that failed.
class Encryptor {
 public:
  explicit Encryptor(const mls::Secret& base, uint32_t last_nonce = 0);

  std::optional<std::string> encrypt_frame(Codec, std::string_view frame);

 private:
  void advance();

  HashRatchet ratchet_;
  std::optional<mls::Cipher> cipher_;
  uint32_t generation_ = 0, nonce_;
  SplitFrame split_;
};

}
