/*
 * Wraps libcrypto's SHA-256, HMAC and AES-128-GCM for the MLS key schedule and for sealing
 * messages. The derivations build on each other: derive_secret calls expand_with_label, which
 * calls expand, which like extract ends in one HMAC. Key material passes through stack blocks that
 * are wiped once it is in a Secret. Library failures go through must, while a ciphertext that does
 * not authenticate is an ordinary empty result.
 */
#include "voice/mls/crypto.h"

#include <cassert>

#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <openssl/rand.h>

#include "voice/mls/libcrypto.h"
#include "voice/mls/wire.h"

namespace voice::mls {
namespace {

// Looked up once: libcrypto would search its providers at every use.
const EVP_MD* sha256() {
  static const EVP_MD* const found = EVP_MD_fetch(nullptr, "SHA256", nullptr);
  return found;
}

const EVP_CIPHER* aes_128_gcm() {
  static const EVP_CIPHER* const found = EVP_CIPHER_fetch(nullptr, "AES-128-GCM", nullptr);
  return found;
}

// The array is taken by reference so that sizeof gives all 32 bytes, not a pointer's size. All of
// them are wiped, even those beyond the requested size, and by a call that the compiler can't drop
// as a dead store.
Secret taken_from(char (&block)[HASH_SIZE], size_t size) {
  const Secret secret({block, size});
  OPENSSL_cleanse(block, sizeof block);
  return secret;
}

Secret hmac(std::string_view key, std::string_view content, size_t size) {
  char block[HASH_SIZE];
  must(HMAC(sha256(), in(key), int(key.size()), in(content), content.size(), out(block), nullptr));
  return taken_from(block, size);
}

}

std::string hash(std::string_view content) {
  std::string digest(HASH_SIZE, 0);
  must(EVP_Digest(in(content), content.size(), out(digest.data()), nullptr, sha256(), nullptr));
  return digest;
}

std::string mac(std::string_view key, std::string_view content) {
  return std::string(hmac(key, content, HASH_SIZE));
}

bool is_same_tag(std::string_view one, std::string_view other) {
  // The lengths are compared openly; just the content is kept out of the timing.
  return one.size() == other.size() && CRYPTO_memcmp(in(one), in(other), one.size()) == 0;
}

Secret random_secret() {
  char block[HASH_SIZE];
  // Failure may be 0 or negative, hence the comparison with 1.
  must(RAND_priv_bytes(out(block), sizeof block) == 1);
  return taken_from(block, sizeof block);
}

Secret zero_secret() {
  return Secret(std::string(HASH_SIZE, 0));
}

void wipe(std::string& bytes) {
  OPENSSL_cleanse(bytes.data(), bytes.size());
}

Secret extract(std::string_view salt, std::string_view key_material) {
  return hmac(salt, key_material, HASH_SIZE);
}

Secret expand(std::string_view key, std::string_view info, size_t size) {
  assert(size <= HASH_SIZE);  // so HKDF's first block is enough
  // HKDF's first block is the HMAC of the info and a counter byte of 1. A 16-byte key is the first
  // half of that block.
  return hmac(key, std::string(info) + '\x01', size);
}

// Adds the protocol prefix itself, so callers pass the bare label. reference_hash does not, and
// needs the full one.
std::string labelled(std::string_view label, std::string_view content) {
  return encode("MLS 1.0 " + std::string(label), content);
}

Secret expand_with_label(std::string_view secret, std::string_view label, std::string_view context, size_t size) {
  // The length is part of the input, so 16 and 32 bytes from the same secret and label are
  // unrelated, not one a prefix of the other.
  return expand(secret, encode(uint16_t(size)) + labelled(label, context), size);
}

Secret derive_secret(std::string_view secret, std::string_view label) {
  return expand_with_label(secret, label, {}, HASH_SIZE);
}

std::string reference_hash(std::string_view label, std::string_view value) {
  return hash(encode(label, value));
}

// Sets the key once; later calls change just the nonce. The calls share one context, so a Cipher
// must not be used by two threads at a time. The tag size may be at most TAG_SIZE, the size of the
// buffer in open.
Cipher::Cipher(std::string_view key, size_t tag_size)
    : context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free), tag_size_(tag_size) {
  assert(key.size() == KEY_SIZE);
  must(context_ && EVP_CipherInit_ex2(context_.get(), aes_128_gcm(), in(key), nullptr, 1, nullptr));
}

void Cipher::run(bool is_sealing, std::string_view nonce, std::string_view associated, std::string_view from,
                 char* to) {
  assert(nonce.size() == NONCE_SIZE);
  int written = 0;
  // The null cipher and key keep those set by the constructor. Then the order is fixed: associated
  // data first, marked by the null output, and the text after it.
  must(EVP_CipherInit_ex2(context_.get(), nullptr, nullptr, in(nonce), is_sealing, nullptr));
  must(EVP_CipherUpdate(context_.get(), nullptr, &written, in(associated), int(associated.size())));
  must(EVP_CipherUpdate(context_.get(), out(to), &written, in(from), int(from.size())));
}

// A nonce must not be used twice with one key, or GCM loses both secrecy and authenticity. With an
// 8-byte tag, 100 bytes become 108.
std::string Cipher::seal(std::string_view nonce, std::string_view associated, std::string_view plain) {
  std::string sealed(plain.size() + tag_size_, 0);
  char* const tag = sealed.data() + plain.size();
  run(true, nonce, associated, plain, sealed.data());
  int written = 0;
  // Writes no bytes in GCM, but must come before the tag can be read.
  must(EVP_CipherFinal_ex(context_.get(), out(tag), &written));
  must(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_GET_TAG, int(tag_size_), tag) > 0);
  return sealed;
}

std::optional<std::string> Cipher::open(std::string_view nonce, std::string_view associated, std::string_view sealed) {
  // Without this the subtraction below would wrap around. Input of exactly the tag's size is an
  // empty plaintext.
  if (sealed.size() < tag_size_) return {};
  std::string plain(sealed.size() - tag_size_, 0);
  run(false, nonce, associated, sealed.substr(0, plain.size()), plain.data());
  char tag[TAG_SIZE];
  sealed.copy(tag, tag_size_, plain.size());
  must(EVP_CIPHER_CTX_ctrl(context_.get(), EVP_CTRL_AEAD_SET_TAG, int(tag_size_), tag) > 0);
  int written = 0;
  // The text was decrypted before the tag could be compared, so it must not leave this method
  // unless this step succeeds.
  if (EVP_CipherFinal_ex(context_.get(), out(tag), &written) <= 0) return {};
  return plain;
}

}
