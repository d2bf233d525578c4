#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"
#include "voice/mls/secret.h"

struct evp_cipher_ctx_st;

// The symmetric half of cipher suite 2: SHA-256, HKDF and AES-128-GCM, and the labelled forms of RFC 9420, 5 and 8.
namespace voice::mls {

inline constexpr size_t HASH_SIZE = 32, KEY_SIZE = 16, NONCE_SIZE = 12, TAG_SIZE = 16;

std::string hash(std::string_view);
std::string mac(std::string_view key, std::string_view content);
bool is_same_tag(std::string_view, std::string_view);  // in constant time

Secret random_secret();
Secret zero_secret();
void wipe(std::string&);

Secret extract(std::string_view salt, std::string_view key_material);
Secret expand(std::string_view key, std::string_view info, size_t size);

std::string labelled(std::string_view label, std::string_view content);  // what is signed, or bound to a ciphertext
Secret expand_with_label(std::string_view secret, std::string_view label, std::string_view context, size_t size);
Secret derive_secret(std::string_view secret, std::string_view label);
std::string reference_hash(std::string_view label, std::string_view value);

// AES-128-GCM. The tag follows the ciphertext and may be cut short.
class Cipher {
 public:
  explicit Cipher(std::string_view key, size_t tag_size = TAG_SIZE);

  std::string seal(std::string_view nonce, std::string_view associated, std::string_view plain);
  std::optional<std::string> open(std::string_view nonce, std::string_view associated, std::string_view sealed);

 private:
  void run(bool is_sealing, std::string_view nonce, std::string_view associated, std::string_view from, char* to);

  std::unique_ptr<evp_cipher_ctx_st, void (*)(evp_cipher_ctx_st*)> context_;
  size_t tag_size_;
};

inline std::unexpected<base::Error> refused(std::string why) {
  return std::unexpected(base::Error{std::move(why)});
}

}
