#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "voice/mls/secret.h"

// P-256. A public key is an uncompressed point, a private one a big-endian scalar.
namespace voice::mls {

inline constexpr size_t POINT_SIZE = 65, SCALAR_SIZE = 32;

struct KeyPair {
  Secret private_key;
  std::string public_key;
};

bool is_point(std::string_view public_key);
std::optional<KeyPair> key_pair_of(std::string_view scalar);  // none: zero, or not below the curve's order
std::optional<Secret> diffie_hellman(const Secret& private_key, std::string_view public_key);  // none: no point

}
