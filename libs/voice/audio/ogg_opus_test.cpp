/*
 * Feeds read_ogg_opus with one file from the ffmpeg program, which must be installed, and with
 * files put together by hand. page writes the header fields that the reader looks at, page_of
 * wraps one short packet, and headers gives the two pages that must come first. The table of odd
 * files compares only the number of samples, the other tests strength or level.
 */
#include "voice/audio/ogg_opus.h"
#include "voice/audio/opus.h"
#include "voice/audio/talkers_test.h"

using namespace voice;
using namespace voice::audio;
using namespace voice::testing;
using namespace std::string_literals;

namespace {

std::string page(const std::string& lacing, const std::string& body, char serial = 1) {
  // The serial's first byte falls at 14 and the number of lacing bytes at 26, the last of the
  // header. All else, the checksum too, stays zero.
  return "OggS" + std::string(10, 0) + serial + std::string(11, 0) + char(lacing.size()) + lacing + body;
}

std::string page_of(const std::string& packet, char serial = 1) {
  // A single lacing byte ends the packet only if it is below 255, so longer packets have to be
  // split with page.
  return page({char(packet.size())}, packet, serial);
}

std::string headers(char channels = 1, uint16_t pre_skip = 0, char gain_db = 0) {
  // gain_db becomes the high byte of a count of 1/256 dB, and so is in whole dB. The suffix s
  // keeps the zero bytes in the literals.
  return page_of("OpusHead\1"s + channels + char(pre_skip) + char(pre_skip >> 8) + "\0\0\0\0\0"s + gain_db + '\0') +
         page_of("OpusTags");
}

const std::string SILENCE = page_of(std::string(SILENCE_PACKET));

}

TEST_CASE("a sound that ffmpeg has encoded is read at its pitch, in both channels") {
  const auto sound = read_ogg_opus(output_of(
      "ffmpeg -v error -f lavfi -i 'aevalsrc=0.3*sin(2*PI*500*t)|0.3*sin(2*PI*900*t):d=1' -c:a libopus -f ogg -"));

  REQUIRE((sound && sound->channels == 2));
  CHECK(double(sound->samples.size()) == doctest::Approx(2 * SAMPLE_RATE).epsilon(0.02));
  for (const auto& [channel, hertz] : {std::pair{0u, 500.f}, {1u, 900.f}}) {
    std::vector<float> samples;
    for (size_t i = channel; i < sound->samples.size(); i += 2) samples.push_back(sound->samples[i]);
    CHECK(strength_of(hertz, samples) == doctest::Approx(0.3).epsilon(0.02));
  }
}

TEST_CASE("Ogg pages are read as far as they make sense") {
  std::string long_file = headers();
  for (int i = 0; i < 2000; ++i) long_file += SILENCE;
  const std::string long_packet = "\xF8" + std::string(519, 0);

  // The long packet has 520 bytes, split 255, 255 and 10; the page between them holds a packet
  // that would fail the file if it were taken for the stream's own. After 1500 packets the sound
  // is exactly 30 s, which still lets one more in. The first page is 27 + 1 + 19 = 47 bytes, so
  // cutting there leaves the header without tags.
  const struct {
    const char* what;
    std::string file;
    std::optional<size_t> samples;
  } cases[] = {
      {"pre-skip", headers(1, 312) + SILENCE, 960 - 312},
      {"pre-skip beyond the end", headers(2, 5000) + SILENCE, 0},
      {"a packet over three pages, among another stream",
       headers() + page("\xFF", long_packet.substr(0, 255)) + page_of("\xFB", 2) +
           page("\xFF", long_packet.substr(255, 255)) + page_of(long_packet.substr(510)),
       960},
      {"garbage after a page", headers() + SILENCE + std::string(40, 'x') + SILENCE, 960},
      {"a packet without end", headers() + SILENCE + page("\xFF", long_packet.substr(0, 255)), 960},
      {"over 30 s", long_file, 1501 * 960},
      {"three channels", headers(3) + SILENCE, {}},
      {"a broken packet", headers() + SILENCE + page_of("\xFB"), {}},
      {"no tags", headers().substr(0, 47) + SILENCE, {}},
      {"nothing", "", {}},
  };
  for (const auto& [what, file, samples] : cases) {
    INFO(std::string(what));
    const auto sound = read_ogg_opus(file);
    CHECK((sound ? std::optional(sound->samples.size()) : std::nullopt) == samples);
  }
}

TEST_CASE("the gain in a file's header is applied") {
  Encoder encoder = Encoder::for_voice().value();
  // page_of needs a packet below 255 bytes. At this rate 20 ms take about 40.
  REQUIRE(encoder.set_bitrate(16000));
  const std::string sound = page_of(encoder.encode(block_of(tone(500))).value());

  // Both files hold the same packet, so what the codec does to the level cancels out.
  CHECK(level_db(read_ogg_opus(headers(1, 0, -6) + sound).value().samples) ==
        doctest::Approx(level_db(read_ogg_opus(headers() + sound).value().samples) - 6));
}
