#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/result.h"
#include "voice/audio/block.h"

struct OpusDecoder;
struct OpusEncoder;

namespace voice::audio {

constexpr size_t MOST_PACKET_BYTES = 1275;
constexpr size_t MOST_PACKET_SAMPLES = 5760;  // of each channel: 120 ms
constexpr std::string_view SILENCE_PACKET = "\xF8\xFF\xFE";

// How long a packet says it is, in samples of each channel. An empty one counts as a block.
size_t packet_samples(std::string_view packet);

// Encodes stereo, one block into each packet.
class Encoder {
 public:
  static constexpr uint32_t VOICE_BITRATE = 64000, STREAM_BITRATE = 128000;

  static Result<Encoder> for_voice();
  static Result<Encoder> for_stream();

  bool set_bitrate(uint32_t);
  bool reset();
  std::optional<std::string> encode(const StereoBlock&);
  std::optional<std::string> encode(const Block&);  // to both channels, softly clipped

 private:
  Encoder();

  std::unique_ptr<OpusEncoder, void (*)(OpusEncoder*)> codec_;
  std::array<float, 2> clip_memory_{};
};

// Decodes to mono or stereo, whatever the packets hold. Returns the number of samples of each channel. None: the packet
// is bad, or longer than `into`.
class Decoder {
 public:
  static Result<Decoder> make(int channels = 1);

  std::optional<size_t> decode(std::string_view packet, std::span<float> into);
  // Makes up sound for a lost packet. It is as long as the last packet or as `into`, whichever is shorter.
  std::optional<size_t> conceal(std::span<float> into);
  void reset();

 private:
  explicit Decoder(int channels);

  std::unique_ptr<OpusDecoder, void (*)(OpusDecoder*)> codec_;
  size_t channels_;
};

}
