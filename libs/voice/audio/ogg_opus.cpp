/*
 * Turns an Ogg Opus file in memory into interleaved samples. Packets walks the pages and joins
 * their segments, and read_ogg_opus takes from it the header, the tags and then the sound, in that
 * order, until the packets end or 30 s are passed. Pre-skip and gain are applied last, to all that
 * was decoded. Packets holds views into the file, whose bytes must outlive it.
 */
#include "voice/audio/ogg_opus.h"

#include "voice/audio/opus.h"

namespace voice::audio {
namespace {

constexpr size_t MOST_SAMPLES = 30 * SAMPLE_RATE;

// The packets of a file's first logical stream. They end with the last valid page.
class Packets {
 public:
  explicit Packets(std::string_view file) : rest_(file) {}

  std::optional<std::string> next() {
    constexpr size_t GOES_ON = 255;
    std::string packet;
    for (;;) {
      while (lacing_.empty())
        if (!turn_page()) return std::nullopt;
      const size_t size = uint8_t(lacing_.front());
      lacing_.remove_prefix(1);
      const std::string_view segment = take(size);
      // Segments of other streams must be taken as well, or the next page would not be found, but
      // they neither add to a packet nor end it.
      if (!is_own_page_) continue;
      packet += segment;
      // A packet of 520 bytes comes as 255, 255 and 10, and may cross pages on the way.
      if (size != GOES_ON) return packet;
    }
  }

 private:
  bool turn_page() {
    constexpr size_t HEADER = 27, SERIAL_AT = 14;
    const std::string_view header = take(HEADER);
    // The header's last byte says how many lacing bytes follow. back() needs the size check before
    // it.
    if (header.size() < HEADER || !header.starts_with("OggS") || rest_.size() < uint8_t(header.back())) return false;
    if (serial_.empty()) serial_ = header.substr(SERIAL_AT, 4);
    is_own_page_ = header.substr(SERIAL_AT, 4) == serial_;
    lacing_ = take(uint8_t(header.back()));
    return true;
  }

  std::string_view take(size_t most) {
    const std::string_view taken = rest_.substr(0, most);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  std::string_view rest_, lacing_, serial_;
  bool is_own_page_ = false;
};

struct Head {
  int channels;
  size_t pre_skip;
  float gain_db;
};

std::optional<Head> read_head(std::string_view packet) {
  if (packet.size() < 19 || !packet.starts_with("OpusHead") || packet[9] < 1 || packet[9] > 2) return std::nullopt;
  const auto little_endian = [&](size_t at) { return uint16_t(uint8_t(packet[at]) | uint8_t(packet[at + 1]) << 8); };
  // The gain is signed and counts 1/256 dB: 0xFA00 is -1536, which makes -6 dB.
  return Head{packet[9], little_endian(10), float(int16_t(little_endian(16))) / 256};
}

}

std::optional<Sound> read_ogg_opus(std::string_view file) {
  Packets packets(file);
  const auto head = read_head(packets.next().value_or(""));
  if (!head || !packets.next().value_or("").starts_with("OpusTags")) return std::nullopt;
  auto decoder = Decoder::make(head->channels);
  if (!decoder) return std::nullopt;

  std::vector<float> samples, decoded(MOST_PACKET_SAMPLES * head->channels);
  // Checked before each packet, so the sound can pass 30 s by one packet, 120 ms at most.
  while (samples.size() <= MOST_SAMPLES * head->channels) {
    const auto packet = packets.next();
    if (!packet) break;
    // decode would answer an empty packet with made-up sound.
    if (packet->empty()) continue;
    const auto count = decoder->decode(*packet, decoded);
    if (!count) return std::nullopt;
    samples.insert(samples.end(), decoded.begin(), decoded.begin() + *count * head->channels);
  }

  // A pre-skip longer than the sound leaves no samples, but still a valid Sound.
  samples.erase(samples.begin(), samples.begin() + std::min(head->pre_skip * head->channels, samples.size()));
  const float gain = std::pow(10.f, head->gain_db / 20);
  for (float& sample : samples) sample *= gain;
  return Sound{head->channels, std::move(samples)};
}

}
