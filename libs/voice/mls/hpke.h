#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "voice/mls/curve.h"

// HPKE (RFC 9180) in its base mode, for one message: DHKEM(P-256, HKDF-SHA256), HKDF-SHA256, AES-128-GCM.
namespace voice::mls {

struct HpkeCiphertext {
  std::string kem_output, ciphertext;
};

KeyPair derive_key_pair(std::string_view seed);
KeyPair generate_key_pair();

// EncryptWithLabel and DecryptWithLabel. A welcome's context is long, so it is hashed once for all new members.
class Envelope {
 public:
  Envelope(std::string_view label, std::string_view context);

  HpkeCiphertext seal(std::string_view checked_public_key, std::string_view plain) const;
  std::optional<std::string> open(const KeyPair&, const HpkeCiphertext&) const;

 private:
  std::string schedule_context_;
};

}
