/*
 * Encrypts one message to a public key and opens it again. Sealing agrees on a secret between a
 * one-time key pair and the receiver's key; opening repeats that with the receiver's private key
 * and the one-time public key that came along. Both ends then get the same AES key and nonce from
 * message_keys.
 */
#include "voice/mls/hpke.h"

#include "voice/mls/crypto.h"
#include "voice/mls/wire.h"

namespace voice::mls {
namespace {

using namespace std::string_view_literals;

// The version, then the suite's id: of the KEM alone, and of KEM, KDF and AEAD.
constexpr auto KEM = "HPKE-v1KEM\x00\x10"sv, SUITE = "HPKE-v1HPKE\x00\x10\x00\x01\x00\x01"sv;
constexpr char BASE_MODE = 0;

Secret labelled_extract(std::string_view suite, std::string_view salt, std::string_view label, std::string_view seed) {
  std::string input = std::string(suite).append(label).append(seed);
  const Secret extracted = extract(salt, input);
  // The input is one more copy of the seed, which can be the agreed secret, and a string doesn't
  // clear its memory when freed.
  wipe(input);
  return extracted;
}

Secret labelled_expand(std::string_view suite, const Secret& key, std::string_view label, std::string_view info,
                       size_t size) {
  return expand(key, encode(uint16_t(size)).append(suite).append(label).append(info), size);
}

struct MessageKeys {
  Secret key, nonce;
};

// Both public keys go in, so a changed kem_output gives other keys. The base nonce is used as it
// is, since a one-time key pair gives a key for one message.
MessageKeys message_keys(const Secret& agreed, std::string_view kem_output, std::string_view receiver,
                         std::string_view schedule_context) {
  const Secret shared = labelled_expand(KEM, labelled_extract(KEM, {}, "eae_prk", agreed), "shared_secret",
                                        std::string(kem_output).append(receiver), HASH_SIZE);
  const Secret secret = labelled_extract(SUITE, shared, "secret", {});
  return {labelled_expand(SUITE, secret, "key", schedule_context, KEY_SIZE),
          labelled_expand(SUITE, secret, "base_nonce", schedule_context, NONCE_SIZE)};
}

}

// The same seed gives the same pair; a refused candidate moves the counter on.
KeyPair derive_key_pair(std::string_view seed) {
  const Secret key = labelled_extract(KEM, {}, "dkp_prk", seed);
  for (uint8_t counter = 0;; ++counter)  // one candidate in 2^32 is too large
    if (auto pair = key_pair_of(labelled_expand(KEM, key, "candidate", encode(counter), SCALAR_SIZE)))
      return std::move(*pair);
}

KeyPair generate_key_pair() {
  while (true)
    if (auto pair = key_pair_of(random_secret())) return std::move(*pair);
}

// One zero byte, then two hashes of 32 bytes: 65 in this order.
Envelope::Envelope(std::string_view label, std::string_view context) : schedule_context_(1, BASE_MODE) {
  schedule_context_ += labelled_extract(SUITE, {}, "psk_id_hash", {});
  schedule_context_ += labelled_extract(SUITE, {}, "info_hash", labelled(label, context));
}

// The public key must have been checked as a point, for value() takes success for granted.
HpkeCiphertext Envelope::seal(std::string_view public_key, std::string_view plain) const {
  KeyPair once = generate_key_pair();
  const Secret agreed = diffie_hellman(once.private_key, public_key).value();
  const auto [key, nonce] = message_keys(agreed, once.public_key, public_key, schedule_context_);
  return {std::move(once.public_key), Cipher(key).seal(nonce, {}, plain)};
}

// Empty if the sender's key is no usable point or the ciphertext fails its tag.
std::optional<std::string> Envelope::open(const KeyPair& own, const HpkeCiphertext& sealed) const {
  const auto agreed = diffie_hellman(own.private_key, sealed.kem_output);
  if (!agreed) return {};
  const auto [key, nonce] = message_keys(*agreed, sealed.kem_output, own.public_key, schedule_context_);
  return Cipher(key).open(nonce, {}, sealed.ciphertext);
}

}
