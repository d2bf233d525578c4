#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

struct evp_pkey_st;

namespace voice::mls {

// ECDSA on P-256 with SHA-256: a member's identity for a whole call and its streams. Any thread may sign.
class SigningKey {
 public:
  static SigningKey generate();
  static std::optional<SigningKey> from_scalar(std::string_view big_endian);

  const std::string& public_key() const { return public_key_; }              // the point, in 65 bytes
  std::string sign(std::string_view label, std::string_view content) const;  // SignWithLabel

 private:
  SigningKey() = default;

  std::shared_ptr<evp_pkey_st> key_;
  std::string public_key_;
};

bool verify(std::string_view public_key, std::string_view label, std::string_view content, std::string_view signature);

}
