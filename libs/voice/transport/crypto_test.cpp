/*
 * Holds the cipher against packets that the test seals by calling libsodium directly, so that a
 * mistake made alike in sealing and opening can't cancel out. The same helper also makes packets
 * that the cipher itself wouldn't write, such as padded ones or ones with malformed extensions.
 */
#include <doctest/doctest.h>
#include <sodium.h>

#include "voice/transport/crypto.h"

using namespace voice;
using namespace std::string_literals;

namespace {

constexpr transport::Key KEY{1, 2, 3};
const std::string NUMBERS = "\x12\x34\0\0\0\5\0\0\0\6"s;  // sequence, timestamp, SSRC

// As a server would write it, by the library alone.
std::string sealed(const std::string& clear, const std::string& secret, uint8_t counter = 1) {
  // The counter is one byte here and lands in the fourth place, where the cipher puts its lowest
  // byte.
  const uint8_t nonce[24]{0, 0, 0, counter};
  std::string box(secret.size() + 16, 0);
  crypto_aead_xchacha20poly1305_ietf_encrypt((uint8_t*)box.data(), nullptr, (const uint8_t*)secret.data(),
                                             secret.size(), (const uint8_t*)clear.data(), clear.size(), nullptr, nonce,
                                             KEY.data());
  return clear + box + "\0\0\0"s + char(counter);
}

}

TEST_CASE("transport: headers stay readable, and one counter numbers all packets") {
  transport::Cipher cipher(KEY);
  Rtp packet{.type = RTP_OPUS, .marker = true, .sequence = 0x1234, .timestamp = 5, .ssrc = 6, .payload = "opus"};
  // 0xF8 is the marker bit over type 0x78. The last argument, 1 to 3 in these checks, shows RTP
  // and RTCP drawing on one counter.
  CHECK(cipher.seal(packet).value() == sealed("\x80\xF8" + NUMBERS, "opus", 1));
  CHECK(cipher.seal_rtcp("\x81\xCE\0\2abcdefgh"s).value() == sealed("\x81\xCE\0\2abcd"s, "efgh", 2));
  packet.is_stream_sound = true;
  CHECK(cipher.seal(packet).value() == sealed("\x90\xF8" + NUMBERS + "\xBE\xDE\0\1"s, "\x90\4\0\0opus"s, 3));
  // 12 + 4 + 4 + 4057 + 16 + 4 = 4097 bytes, one more than fits.
  packet.payload.resize(4057);
  CHECK(cipher.seal(packet).error().text == "Stream audio packet exceeds transport limit");
}

TEST_CASE("transport: a counter is never used twice") {
  // One below the end: the first packet takes the last counter and the second finds none.
  transport::Cipher cipher(KEY, 0xFFFFFFFE);
  CHECK(cipher.seal({}).value().ends_with("\xFF\xFF\xFF\xFF"));
  CHECK(cipher.seal({}).error().text == "Voice transport nonce exhausted; rejoin the call");
}

TEST_CASE("transport: extensions and padding are taken off, and what lies about them is dropped") {
  const std::string bare = "\x80\x65" + NUMBERS, padded = "\xA0\x65" + NUMBERS;
  // 0x91 announces an extension and one source, whose four bytes are "CSRC".
  const auto extended = [](char words) { return "\x91\x65" + NUMBERS + "CSRC\xBE\xDE\0"s + words; };
  struct Case {
    std::string datagram;
    std::optional<std::string> payload{};
    std::optional<uint16_t> transport_sequence{};
  };
  // A row without a payload expects the packet to be dropped. A repeated or overlong element loses
  // only the sequence, but "short" has 5 bytes where two words need 8.
  const Case cases[]{
      {sealed(bare, ""), ""},
      {sealed(bare, std::string(4064, 'x')), std::string(4064, 'x')},
      {sealed(bare, std::string(4065, 'x'))},
      {sealed("\x80\x61" + NUMBERS, "x")},
      {sealed("\x40\x65" + NUMBERS, "x")},
      {sealed(extended(1), "\0\x51\x12\x34x"s), "x", 0x1234},
      {sealed(extended(2), "\x51\x12\x34\x51\x12\x35\0\0x"s), "x"},
      {sealed(extended(1), "\x51\x12\x34\x23x"s), "x"},
      {sealed(extended(2), "short")},
      {sealed(padded, "x\0\2"s), "x"},
      {sealed(padded, "x\0"s)},
      {sealed(padded, "x\3")},
  };
  const transport::Cipher cipher(KEY);
  for (const Case& row : cases) {
    CAPTURE(&row - cases);
    const auto packet = cipher.open(row.datagram);
    CHECK((packet ? std::optional(packet->payload) : std::nullopt) == row.payload);
    if (packet) CHECK(packet->transport_sequence == row.transport_sequence);
  }
}

TEST_CASE("transport: no byte of a packet can be changed or cut off") {
  const transport::Cipher cipher(KEY);
  const std::string datagram = sealed("\x80\x78" + NUMBERS, "opus");
  // Flips one bit in each of the 36 bytes, the clear header and the counter included, and tries
  // each shorter length from 0 to 35.
  for (size_t at = 0; at < datagram.size(); ++at) {
    std::string forged = datagram;
    forged[at] ^= 1;
    CHECK_FALSE(cipher.open(forged));
    CHECK_FALSE(cipher.open(datagram.substr(0, at)));
  }
}
