#pragma once

#include <bitset>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "voice/e2ee/frame.h"
#include "voice/e2ee/hash_ratchet.h"
#include "voice/mls/crypto.h"

namespace voice::e2ee {

using Time = std::chrono::steady_clock::time_point;

// Lets each nonce pass once, and none that is more than 1000 behind the newest.
class ReplayWindow {
 public:
  bool is_fresh(uint64_t nonce) const;
  void note(uint64_t nonce);

 private:
  std::optional<uint64_t> newest_;
  std::bitset<1001> missing_;  // by their distance from the newest
};

// One sender's ciphers in one epoch.
class CryptorManager {
 public:
  CryptorManager(const mls::Secret& base, Time now) : ratchet_(base), made_(now) {}

  std::optional<std::string> open(const SplitFrame&, uint32_t nonce, Time);

  Time expiry = Time::max();

 private:
  struct Cryptor {
    mls::Cipher cipher;
    Time expiry;
  };

  void drop_expired(Time);
  Cryptor* cryptor_for_generation(uint32_t, Time);

  HashRatchet ratchet_;
  Time made_;
  std::map<uint32_t, Cryptor> cryptors_;
  uint32_t oldest_generation_ = 0, newest_generation_ = 0;
  ReplayWindow replays_;
};

// One sender's frames. Replaced keys still decrypt frames for 10 s.
class Decryptor {
 public:
  void transition_to_key_ratchet(const mls::Secret& base, Time);
  std::optional<std::string> decrypt_frame(std::string_view frame, Time);

 private:
  void drop_expired(Time);

  std::deque<CryptorManager> managers_;  // the oldest first
  SplitFrame split_;
};

}
