/*
 * Checks the packetizer and the Depacketizer against each other and against payloads written by
 * hand. Frames are built from filler or spelled in hex, then go through both halves and back, or
 * straight into the Depacketizer. The cases with bad input also look at take_loss and at the next
 * frame, since a fault may cost one frame and no more.
 */
#include <doctest/doctest.h>

#include "voice/testing/bytes.h"
#include "voice/video/annex_b.h"
#include "voice/video/rtp/packets.h"

namespace voice::video {
namespace {

using testing::bytes;

// The size counts the header byte but not the four bytes of start code, so it compares directly
// with the limit of 1166.
std::string unit(char header, size_t size) {
  return bytes("00000001") + header + std::string(size - 1, 'x');
}

// The last payload carries the marker.
std::optional<std::string> frame_of(Depacketizer& depacketizer, const std::vector<std::string>& payloads) {
  std::optional<std::string> frame;
  // Addresses are compared, not contents, because an equal payload may stand earlier in the list.
  for (const std::string& payload : payloads)
    frame = depacketizer.take({.marker = &payload == &payloads.back(), .payload = payload});
  return frame;
}

TEST_CASE("packets: a unit travels alone up to 1166 bytes and in fragments above, and comes back whole") {
  const std::string frame = unit(0x67, 20) + unit(0x68, 1166) + unit(0x41, 1167) + unit(0x65, 3000);
  const auto packets = packetize_h264_frame(frame, 7).value();

  // A fragment spends two bytes on its own headers and leaves out the unit's header, so it carries
  // 1164 bytes. The unit of 1167 splits into 1164 + 2, the one of 3000 into 1164 + 1164 + 671. In
  // the second byte, 80 marks the first fragment and 40 the last.
  const std::pair<const char*, size_t> expected[] = {{"6778", 20},   {"6878", 1166}, {"5C81", 1166}, {"5C41", 4},
                                                     {"7C85", 1166}, {"7C05", 1166}, {"7C45", 673}};
  // A wrong count has to stop the test here, as the loop indexes the expected list by packet.
  REQUIRE(packets.size() == std::size(expected));
  Depacketizer depacketizer;
  for (size_t at = 0; at < packets.size(); ++at) {
    CHECK(packets[at].payload.starts_with(bytes(expected[at].first)));
    CHECK(packets[at].payload.size() == expected[at].second);
    CHECK(depacketizer.take(packets[at]) == (at == 6 ? std::optional(frame) : std::nullopt));
  }
  CHECK_FALSE(depacketizer.take_loss());
}

TEST_CASE("packets: a frame that can't be sent says why") {
  std::string many_units, many_packets;
  for (int count = 0; count < 2049; ++count) many_units += unit(0x41, 2);
  // Each of these units needs two packets, which makes 2050, while the 2049 small units above take
  // one each.
  for (int count = 0; count < 1025; ++count) many_packets += unit(0x41, 1167);
  const std::pair<std::string, std::string> cases[] = {
      {"", "H264 frame is not Annex-B"},
      {bytes("00 00000001 65"), "H264 frame is not Annex-B"},
      {bytes("000001 65 000001"), "H264 frame contains an empty NAL unit"},
      {bytes("000001 00000001 65"), "H264 frame contains an empty NAL unit"},
      {many_units, "H264 frame exceeds fragment limit"},
      {many_packets, "H264 frame exceeds fragment limit"},
      {unit(0x65, MOST_FRAME_BYTES), "DAVE H264 frame exceeds the sharing limit"}};
  for (const auto& [frame, why] : cases) CHECK(packetize_h264_frame(frame, 0).error().text == why);
}

TEST_CASE("packets: of the zeros before a start code, only one belongs to it") {
  // Four zeros stand between 67 and the last 01. Two are the short start code, one more belongs to
  // it, and the fourth stays with the unit as 6700.
  const std::string frame = bytes("000001 0910 00000001 67 00 00000001 65");
  const auto units = split_annex_b(frame).value();
  CHECK(std::vector<std::string>(units.begin(), units.end()) == std::vector{bytes("0910"), bytes("6700"), bytes("65")});
  CHECK(is_h264_keyframe(frame));
  // The 65 stands before the first start code and so is not a unit.
  CHECK_FALSE(is_h264_keyframe(bytes("65 000001 67 000001 41 000001")));
}

TEST_CASE("packets: a cut, forged or huge frame is dropped, and the next one is whole") {
  std::vector<std::string> huge(600, bytes("7C05") + std::string(4000, 'x'));
  // With a proper start and end, the size is all that is wrong with this frame.
  huge.front()[1] = 0x85;
  huge.back()[1] = 0x45;
  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"a fragment without a start", {bytes("7C45 AA")}},
      {"two starts", {bytes("7C85 AA"), bytes("7CC5 BB")}},
      {"no end", {bytes("7C85 AA"), bytes("7C05 BB")}},
      {"a unit among fragments", {bytes("7C85 AA"), bytes("41 BB"), bytes("7C45 CC")}},
      {"a fragment without its header", {bytes("7C")}},
      {"an empty unit in an aggregate", {bytes("78 0000"), bytes("41 AA")}},
      {"an aggregate that ends early", {bytes("78 0003 67AA"), bytes("41 AA")}},
      {"half a size", {bytes("78 0001 67 00")}},
      {"an interleaved packet", {bytes("19 AA")}},
      {"unit type 0", {bytes("60 AA")}},
      {"more than the limit", huge}};
  for (const auto& [name, payloads] : cases) {
    INFO(std::string(name));
    Depacketizer depacketizer;
    CHECK_FALSE(frame_of(depacketizer, payloads));
    CHECK(depacketizer.take_loss());
    // An aggregate without units and an empty payload add nothing and do no harm. The timestamp is
    // still 0, as in the dropped frame, so it is the marker that separates the two.
    CHECK(frame_of(depacketizer, {bytes("78"), "", bytes("78 0002 67AA 0001 68")}) ==
          bytes("00000001 67AA 00000001 68"));
    CHECK_FALSE(depacketizer.take_loss());
  }
}

TEST_CASE("packets: a new timestamp before the marker drops the frame before it") {
  Depacketizer depacketizer;
  depacketizer.take({.timestamp = 1, .payload = bytes("41 AA")});
  CHECK(depacketizer.take({.timestamp = 2, .marker = true, .payload = bytes("41 BB")}) == bytes("00000001 41BB"));
  CHECK(depacketizer.take_loss());
}

}
}
