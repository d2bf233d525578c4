#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// An encrypted frame: its body, in which some ranges stay clear; then tag, nonce, those ranges, their size and FA FA.
namespace voice::e2ee {

inline constexpr std::string_view OPUS_SILENCE_PACKET = "\xF8\xFF\xFE";  // travels as it is
inline constexpr size_t FRAME_TAG_SIZE = 8;

struct UnencryptedRange {
  uint64_t offset = 0, size = 0;
  bool operator==(const UnencryptedRange&) const = default;
};

// A body taken apart. Its buffers serve frame after frame.
struct SplitFrame {
  void clear();
  void add_unencrypted(std::string_view);
  void add_encrypted(std::string_view bytes) { encrypted += bytes; }

  std::string unencrypted;  // authenticated
  std::string encrypted;    // or still to be encrypted
  std::vector<UnencryptedRange> ranges;
};

// Puts the body together again, with `other` between the clear ranges.
std::string reconstruct_frame(const SplitFrame&, std::string_view other);

// `sealed`: the ciphertext and its tag. None: the ranges are too many for a trailer.
std::optional<std::string> write_frame(const SplitFrame&, std::string_view sealed, uint32_t nonce);

// Returns the nonce, and leaves the tag at the end of the encrypted bytes. None: this is no encrypted frame.
std::optional<uint32_t> parse_frame(std::string_view frame, SplitFrame&);

std::string cipher_nonce(uint32_t nonce);

void append_leb128(std::string&, uint64_t);
std::optional<uint64_t> take_leb128(std::string_view&);

}
