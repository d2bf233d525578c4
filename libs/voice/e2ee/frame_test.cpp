/*
 * Sends frames through an Encryptor, reads the trailer of the result with parse_frame() and opens
 * it again with a Receiver. The trailer is an 8-byte tag, the nonce, the clear ranges, one size
 * byte and FA FA. Time is passed in as an age after START, so the cases about late keys don't have
 * to wait.
 */
#include <doctest/doctest.h>

#include "voice/e2ee/clear_ranges.h"
#include "voice/e2ee/decryptor.h"
#include "voice/e2ee/encryptor.h"
#include "voice/mls/vectors_test.h"

namespace voice::e2ee {
namespace {

using namespace std::chrono_literals;
using mls::from_hex;
using mls::to_hex;

const mls::Secret BASE("sixteen  bytes !");
constexpr Time START;

struct Receiver : Decryptor {
  Receiver() { transition_to_key_ratchet(BASE, START); }

  // The first frame of an Encryptor carries its start value plus one, so nonce - 1 yields exactly
  // this nonce.
  bool opens(uint32_t nonce, std::chrono::seconds age = {}) {
    return decrypt_frame(*Encryptor(BASE, nonce - 1).encrypt_frame(Codec::Opus, "sound"), START + age) == "sound";
  }
};

}

// The bytes were worked out with Python's hmac and cryptography.
TEST_CASE("e2ee frames: the bytes on the wire") {
  CHECK(to_hex(*Encryptor(BASE).encrypt_frame(Codec::Opus, "sound")) == "03dea2656c1ea63a4f15067155010cfafa");
  // The nonce 0xFFFFFF + 1 = 0x1000000 is the first of generation 1, written as 80808008. Then 00
  // 06 leaves the first six bytes clear, and 0x11 = 17 counts tag 8, nonce 4, range 2, size 1 and
  // marker 2.
  CHECK(to_hex(*Encryptor(BASE, 0xFFFFFF).encrypt_frame(Codec::H264, from_hex("00000165b8aabbcc"))) ==
        "0000000165b87fdd34fd44a1ca0cb0555b80808008000611fafa");
  CHECK(Encryptor(BASE).encrypt_frame(Codec::Opus, OPUS_SILENCE_PACKET) == OPUS_SILENCE_PACKET);
  CHECK(Decryptor().decrypt_frame(OPUS_SILENCE_PACKET, START) == OPUS_SILENCE_PACKET);
}

TEST_CASE("e2ee frames: each codec keeps its headers clear, and the frame opens again") {
  const struct {
    Codec codec;
    const char *frame, *body;
    // Offset and size within the body: {{0, 6}, {7, 6}} encrypts just the bytes at 6 and 13 of 14.
    std::vector<UnencryptedRange> ranges;
  } CASES[] = {
      {Codec::Vp9, "010203", "010203", {}},
      {Codec::Vp8, "010203", "010203", {{0, 1}}},
      {Codec::Vp8, "000102030405060708090a0b", "000102030405060708090a0b", {{0, 10}}},
      {Codec::Vp8, "000102", "000102", {}},
      {Codec::H264, "000001", "000001", {}},
      {Codec::H264,
       "000000016742e0"
       "00000168ce"
       "00000165b8aabb",
       "000000016742e0"
       "0000000168ce"
       "0000000165b8aabb",
       {{0, 19}}},
      {Codec::H264,
       "ff00000141e0aa"
       "0000000141e0bb",
       "0000000141e0aa"
       "0000000141e0bb",
       {{0, 6}, {7, 6}}},
      {Codec::H264, "00000141000003800060aabb", "0000000141000003800060aabb", {{0, 11}}},
      {Codec::H265,
       "0000014001aa"
       "0000012601bbcc",
       "000000014001aa"
       "000000012601bbcc",
       {{0, 13}}},
      {Codec::Av1,
       "1200"
       "0a8100aa"
       "3202bbcc",
       "0a01aa"
       "30bbcc",
       {{0, 2}, {3, 1}}},
      {Codec::Av1, "3205aa", "3205aa", {}},
  };
  for (const auto& [codec, frame, body, ranges] : CASES) {
    CAPTURE(std::string(frame));
    const std::string sent = Encryptor(BASE).encrypt_frame(codec, from_hex(frame)).value();
    SplitFrame split;
    CHECK(parse_frame(sent, split));
    CHECK(split.ranges == ranges);
    CHECK(to_hex(Receiver().decrypt_frame(sent, START).value_or("")) == body);
    // Flips one bit in each byte in turn, clear headers and trailer included. Each try needs a
    // fresh Receiver: one that had opened the nonce would refuse it anyway and prove nothing.
    for (size_t at = 0; at < sent.size(); ++at) {
      std::string forged = sent;
      forged[at] ^= 0x10;
      CHECK_FALSE(Receiver().decrypt_frame(forged, START));
    }
  }
}

TEST_CASE("e2ee frames: H.264 that can't go out whole fails") {
  std::string many_slices;
  for (int i = 0; i < 100; ++i) many_slices += "00000141e0aa";
  // The first has no start code. The hundred slices need a range each, 281 bytes in all, which one
  // size byte can't count.
  for (const std::string frame : {"65b8aabbcc",
                                  "000001650001"
                                  "00000141e0aa",
                                  many_slices.c_str()})
    CHECK_FALSE(Encryptor(BASE).encrypt_frame(Codec::H264, from_hex(frame)));
}

TEST_CASE("e2ee frames: ciphertext never holds a start code") {
  Encryptor encryptor(BASE);
  const std::string frame = from_hex("00000165b8") + std::string(1 << 20, 'x');
  uint32_t frames = 0, nonce = 0;
  for (SplitFrame split; nonce == frames; ++frames) {  // until a nonce was skipped: one in sixteen
    const std::string sent = encryptor.encrypt_frame(Codec::H264, frame).value();
    REQUIRE(sent.find(from_hex("000001"), 4) == std::string::npos);
    nonce = parse_frame(sent, split).value();
  }
}

TEST_CASE("e2ee frames: a malformed trailer is no frame") {
  const std::string body_and_tag(20 + FRAME_TAG_SIZE, 'x');
  const auto parses = [&](std::string_view numbers) {
    SplitFrame split;
    const std::string bytes = from_hex(numbers);
    return parse_frame(body_and_tag + bytes + char(11 + bytes.size()) + "\xFA\xFA", split).has_value();
  };
  CHECK(parses("ffffffff0f"
               "0a05"
               "0f05"));
  // In order: no nonce, an unfinished number, a nonce of 2^32, an offset without a size, a range
  // at 12 that overlaps 10 to 15, an end at 21 of 20, an offset of 21, and a size of 2^64 - 1
  // whose sum with 1 wraps to 0.
  for (const std::string_view numbers :
       {"", "80", "8080808010", "010a", "010a050c01", "010a0b", "011500", "0101ffffffffffffffffff01"})
    CHECK_MESSAGE(!parses(numbers), numbers);
}

TEST_CASE("e2ee frames: a nonce opens once, and at most 1000 late") {
  Receiver receiver;
  const std::pair<uint32_t, bool> ARRIVALS[] = {{2, true},  {2, false},   {6, true},     {3, true},
                                                {3, false}, {1005, true}, {4, false},    {5, true},
                                                {6, false}, {9000, true}, {7999, false}, {8000, true}};
  for (const auto [nonce, opens] : ARRIVALS) CHECK_MESSAGE(receiver.opens(nonce) == opens, nonce);
}

TEST_CASE("e2ee frames: a generation opens once its sender can have reached it, and the last one 10 s longer") {
  Receiver receiver;
  CHECK(receiver.opens(0xFFFFF0));
  // The refused try must not use up the nonce, as the next line opens it.
  CHECK_FALSE(receiver.opens(0x1000001, 98'689s));
  CHECK(receiver.opens(0x1000001, 98'690s));
  CHECK(receiver.opens(0xFFFFF1, 98'700s));
  CHECK_FALSE(receiver.opens(0xFFFFF2, 98'701s));
  // The low 8 bits of 300 are 44, and 43 - 44 wraps to 255, so 300 + 255 = 555.
  CHECK(generation_of(43 << 24, 300) == 555);
}

TEST_CASE("e2ee frames: a further epoch doesn't renew old keys") {
  Receiver receiver;
  receiver.transition_to_key_ratchet(mls::Secret("second"), START);
  // BASE was replaced at START, so it ends at 10 s; a second change at 9 s must not push that to
  // 19 s.
  receiver.transition_to_key_ratchet(mls::Secret("third"), START + 9s);
  CHECK(receiver.opens(1, 10s));
  CHECK_FALSE(receiver.opens(2, 11s));
}

}
