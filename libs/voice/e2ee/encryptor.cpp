/*
 * Encrypts outgoing frames, taking a new nonce for each attempt and a new cipher whenever the
 * nonce enters another generation. A frame is split, sealed and written, then sealed again if its
 * ciphertext contains a start code.
 */
#include "voice/e2ee/encryptor.h"

#include "voice/e2ee/clear_ranges.h"

namespace voice::e2ee {
namespace {

constexpr int MOST_ATTEMPTS = 10;

}

Encryptor::Encryptor(const mls::Secret& base, uint32_t last_nonce) : ratchet_(base), nonce_(last_nonce) {}

void Encryptor::advance() {
  const uint32_t generation = generation_of(++nonce_, generation_);
  if (cipher_ && generation == generation_) return;
  generation_ = generation;
  cipher_.emplace(ratchet_.key_for_generation(generation).value(), FRAME_TAG_SIZE);
  // The cipher is built, so the ratchet need not keep this key.
  ratchet_.erase(generation);
}

std::optional<std::string> Encryptor::encrypt_frame(Codec codec, std::string_view frame) {
  if (frame == OPUS_SILENCE_PACKET) return std::string(frame);
  if (!split_frame(codec, frame, split_)) return {};
  for (int attempt = 0; attempt < MOST_ATTEMPTS; ++attempt) {
    advance();
    auto sent = write_frame(split_, cipher_->seal(cipher_nonce(nonce_), split_.unencrypted, split_.encrypted), nonce_);
    // A trailer that is too long ends the attempts, as another nonce leaves the ranges unchanged.
    if (!sent || is_encrypted_frame_valid(codec, split_, *sent)) return sent;
  }
  return {};
}

}
