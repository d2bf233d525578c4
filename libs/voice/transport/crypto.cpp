/*
 * Seals and opens the RTP and RTCP packets of a call with XChaCha20-Poly1305. The front of a
 * packet stays readable but is authenticated, and the counter that makes the nonce travels in the
 * last four bytes. Both kinds of packet go through one pair of private methods, which are told how
 * many bytes stay in the clear. Sealing advances the counter, shared by RTP and RTCP; opening
 * changes no state and doesn't notice a counter that was seen before, so that check belongs to the
 * caller.
 */
#include "voice/transport/crypto.h"

#include <cassert>
#include <limits>

#include <sodium.h>

#include "voice/transport/wire.h"

namespace voice::transport {
namespace {

constexpr size_t RTP_HEADER = 12, RTCP_HEADER = 8, EXTENSION_HEADER = 4, TAG = 16, COUNTER = 4;
constexpr uint8_t VERSION_2 = 0x80, HAS_PADDING = 0x20, HAS_EXTENSION = 0x10, MARKER = 0x80;
constexpr uint16_t ONE_BYTE_PROFILE = 0xBEDE;
constexpr uint8_t TRANSPORT_SEQUENCE_ID = 5, SPEAKING_ID = 9, LAST_ID = 15;
constexpr uint8_t STREAM_SOUND = 0x04;

using Nonce = std::array<uint8_t, crypto_aead_xchacha20poly1305_ietf_NPUBBYTES>;

// Counter 1 gives 0, 0, 0, 1; the other 20 bytes of the nonce stay zero.
Nonce nonce_of(uint32_t counter) {
  return {uint8_t(counter >> 24), uint8_t(counter >> 16), uint8_t(counter >> 8), uint8_t(counter)};
}

// With 12 clear bytes the shortest datagram is 12 + 16 + 4 = 32 bytes. The top two bits of the
// first byte are the version, in RTP and RTCP alike.
bool may_be_sealed(std::string_view datagram, size_t clear) {
  return datagram.size() >= clear + TAG + COUNTER && datagram.size() <= LARGEST_DATAGRAM &&
         (read_u8(datagram, 0) & 0xC0) == VERSION_2;
}

// Each header extension fills one word.
std::string extensions_of(const Rtp& packet) {
  std::string words;
  if (packet.is_stream_sound) append_u32(words, uint32_t(SPEAKING_ID) << 28 | STREAM_SOUND << 16);
  // Sequence 0x1234 becomes 51 12 34 00: id 5, a length field of 1 for two bytes, the number, and
  // a zero that fills the word.
  if (packet.transport_sequence)
    append_u32(words, uint32_t(TRANSPORT_SEQUENCE_ID << 4 | 1) << 24 | *packet.transport_sequence << 8);
  return words;
}

// RFC 8285, elements with a header of one byte. False: they are malformed.
bool read_extensions(std::string_view elements, Rtp& packet) {
  while (!elements.empty()) {
    const uint8_t id = read_u8(elements, 0) >> 4;
    // The length field holds one less than the length. Id 0 is a single byte of filling.
    const size_t length = id == 0 ? 0 : (read_u8(elements, 0) & 0x0F) + 1;
    if (id == LAST_ID) break;
    // The header byte counts in `elements` too, so a length equal to its size is already one too
    // many. This also covers the reads below.
    if (length >= elements.size()) return false;
    if (id == TRANSPORT_SEQUENCE_ID) {
      if (length != 2 || packet.transport_sequence) return false;
      packet.transport_sequence = read_u16(elements, 1);
    }
    if (id == SPEAKING_ID) packet.is_stream_sound = read_u8(elements, 1) & STREAM_SOUND;
    elements.remove_prefix(1 + length);
  }
  return true;
}

}

bool is_rtcp(std::string_view datagram) {
  // An RTP packet with the marker set and a type from 64 to 95 would look the same.
  return datagram.size() >= 2 && read_u8(datagram, 1) >= 192 && read_u8(datagram, 1) <= 223;
}

Cipher::Cipher(const Key& key, uint32_t counter) : key_(key), counter_(counter) {
  [[maybe_unused]] static const int started = sodium_init();  // picks the fast code; without it the plain one serves
}

Cipher::~Cipher() {
  sodium_memzero(key_.data(), key_.size());
}

Result<std::string> Cipher::seal(const Rtp& packet) {
  const std::string extensions = extensions_of(packet);
  // Only the four-byte head of the extensions stays clear; the elements are encrypted with the
  // payload.
  const size_t clear = RTP_HEADER + (extensions.empty() ? 0 : EXTENSION_HEADER);
  const size_t size = clear + extensions.size() + packet.payload.size() + TAG + COUNTER;
  if (packet.is_stream_sound && size > LARGEST_DATAGRAM)
    return std::unexpected(base::Error{"Stream audio packet exceeds transport limit"});

  std::string bytes;
  bytes.reserve(size);
  bytes +=
      {char(VERSION_2 | (extensions.empty() ? 0 : HAS_EXTENSION)), char(packet.type | (packet.marker ? MARKER : 0))};
  append_u16(bytes, packet.sequence);
  append_u32(bytes, packet.timestamp);
  append_u32(bytes, packet.ssrc);
  if (!extensions.empty()) append_u32(bytes, uint32_t(ONE_BYTE_PROFILE) << 16 | uint32_t(extensions.size() / 4));
  bytes.append(extensions).append(packet.payload);
  return seal_behind(std::move(bytes), clear);
}

Result<std::string> Cipher::seal_rtcp(std::string_view compound) {
  // A shorter compound would make the length in `seal_behind` wrap around.
  assert(compound.size() >= RTCP_HEADER);
  return seal_behind(std::string(compound), RTCP_HEADER);
}

std::optional<Rtp> Cipher::open(std::string_view datagram) const {
  if (!may_be_sealed(datagram, RTP_HEADER)) return {};
  const uint8_t first = read_u8(datagram, 0);
  Rtp packet{.type = uint8_t(read_u8(datagram, 1) & ~MARKER),
             .marker = bool(read_u8(datagram, 1) & MARKER),
             .sequence = read_u16(datagram, 2),
             .timestamp = read_u32(datagram, 4),
             .ssrc = read_u32(datagram, 8)};
  if (packet.type != RTP_PADDING && packet.type != RTP_H264 && packet.type != RTP_RTX && packet.type != RTP_OPUS)
    return {};

  // The low four bits count the sources, of four bytes each. A first byte of 0x91 means one source
  // and an extension: 12 + 4 + 4 = 20 clear bytes.
  const size_t behind_sources = RTP_HEADER + 4 * (first & 0x0F);
  auto plain = open_behind(datagram, behind_sources + (first & HAS_EXTENSION ? EXTENSION_HEADER : 0));
  if (!plain) return {};

  if (first & HAS_EXTENSION) {
    // The length, in words, is in the clear head, while the elements it measures open the
    // decrypted part.
    const size_t length = 4 * size_t(read_u16(datagram, behind_sources + 2));
    if (length > plain->size()) return {};
    const bool is_readable = read_u16(datagram, behind_sources) == ONE_BYTE_PROFILE;
    // Malformed elements cost the packet its transport sequence, not its payload.
    if (is_readable && !read_extensions(std::string_view(*plain).substr(0, length), packet))
      packet.transport_sequence.reset();
    plain->erase(0, length);
  }
  // The last byte counts the padding, itself included: "x", 0, 2 leaves "x". It comes off after
  // the extensions, so it can't reach into them.
  if (first & HAS_PADDING) {
    const size_t padding = plain->empty() ? 0 : uint8_t(plain->back());
    if (padding == 0 || padding > plain->size()) return {};
    plain->resize(plain->size() - padding);
  }
  packet.payload = std::move(*plain);
  return packet;
}

std::optional<std::string> Cipher::open_rtcp(std::string_view datagram) const {
  if (!is_rtcp(datagram)) return {};
  auto plain = open_behind(datagram, RTCP_HEADER);
  // The clear header goes back in front, so that the caller gets a whole compound.
  if (plain) plain->insert(0, datagram.substr(0, RTCP_HEADER));
  return plain;
}

// Encrypts in place what follows the first `clear` bytes.
Result<std::string> Cipher::seal_behind(std::string packet, size_t clear) {
  // Wrapping around would repeat a nonce under the same key, which breaks the encryption. The last
  // counter used is 0xFFFFFFFF.
  if (counter_ == std::numeric_limits<uint32_t>::max())
    return std::unexpected(base::Error{"Voice transport nonce exhausted; rejoin the call"});
  const Nonce nonce = nonce_of(++counter_);
  // Taken before the packet grows by the tag, which isn't part of the message.
  const size_t length = packet.size() - clear;
  packet.resize(packet.size() + TAG);
  auto* const bytes = reinterpret_cast<uint8_t*>(packet.data());
  if (crypto_aead_xchacha20poly1305_ietf_encrypt(bytes + clear, nullptr, bytes + clear, length, bytes, clear, nullptr,
                                                 nonce.data(), key_.data()) != 0)
    return std::unexpected(base::Error{"Voice transport encryption failed"});
  append_u32(packet, counter_);
  return packet;
}

std::optional<std::string> Cipher::open_behind(std::string_view datagram, size_t clear) const {
  // Has to come first: on a shorter datagram the offsets and the size below would wrap around.
  if (!may_be_sealed(datagram, clear)) return {};
  const Nonce nonce = nonce_of(read_u32(datagram, datagram.size() - COUNTER));
  const auto* const bytes = reinterpret_cast<const uint8_t*>(datagram.data());
  std::string plain(datagram.size() - clear - TAG - COUNTER, '\0');
  if (crypto_aead_xchacha20poly1305_ietf_decrypt(reinterpret_cast<uint8_t*>(plain.data()), nullptr, nullptr,
                                                 bytes + clear, plain.size() + TAG, bytes, clear, nonce.data(),
                                                 key_.data()) != 0)
    return {};
  return plain;
}

}
