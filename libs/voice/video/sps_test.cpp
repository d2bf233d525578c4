#include <doctest/doctest.h>

#include "voice/testing/bytes.h"
#include "voice/video/sps.h"

namespace voice::video {
namespace {

using testing::bytes;

// Baseline, one reference frame, 320 x 192: up to the flag of the VUI.
const std::string BASELINE = "01000010 11000000 00011110 1 1 011 010 0 000010100 0001100 1 1 0 ";
const std::string LIMITS = " 1 011 010 000010001 000010001 ";

std::string sps(std::string bits) {
  std::erase(bits, ' ');
  bits += '1';
  bits.resize((bits.size() + 7) / 8 * 8, '0');
  std::string unit = bytes("00000001 67");
  for (size_t at = 0; at < bits.size(); at += 8) {
    const char byte = char(std::stoi(bits.substr(at, 8), nullptr, 2));
    if (unit.ends_with(bytes("0000")) && uint8_t(byte) <= 3) unit += '\3';
    unit += byte;
  }
  return unit;
}

TEST_CASE("sps: comes to say that nothing is reordered, and the rest of the frame stays") {
  const std::string timed =
      "1 0000 1" + std::string(30, '0') + "10" + std::string(26, '0') + "111100 0 000";  // has escapes
  const std::string hrd = "1 00000 1 1 00000000 011 011 0" + std::string(20, '1') + "0 0 0";
  const std::pair<std::string, std::string> cases[] = {{"0", "1 00000000 1" + LIMITS + "1 010"},
                                                       {timed + "0", timed + "1" + LIMITS + "1 010"},
                                                       {hrd + "0", hrd + "1" + LIMITS + "1 010"},
                                                       {"1 00000000 1 0 1111 011 00101", "1 00000000 1 0 1111 1 010"},
                                                       {"1 00000000 1 0 1111 1 1", "1 00000000 1 0 1111 1 1"}};
  const std::string before = bytes("000001 0910"), after = bytes("00000001 68CE 000001 65AA");
  for (const auto& [vui, rewritten] : cases) {
    INFO(vui);
    CHECK(rewrite_h264_sps(before + sps(BASELINE + vui) + after).value() == before + sps(BASELINE + rewritten) + after);
  }
}

TEST_CASE("sps: a malformed frame is refused") {
  for (const std::string& frame :
       {sps(BASELINE), sps(BASELINE + "0 1"), sps(BASELINE + "1 00000000 1 0 1111 1"),
        sps("11111111" + BASELINE.substr(8) + "0"), sps(BASELINE.substr(0, 27) + std::string(40, '0')),
        bytes("000001 67"), bytes("000001 67 42000003"), bytes("000001 E5AA"), bytes("000001 18AA"), bytes("65AA")})
    CHECK(rewrite_h264_sps(frame).error().text == "Invalid H264 sequence parameter set");
}

}
}
