/*
 * Wraps the encoder and decoder of libopus. Objects come only from the factories, which give an
 * error if the library refuses to create or set up a codec, so the other methods use codec_
 * without checking it. Encoding makes one packet of each block, while decoding takes packets of
 * other lengths too. Negative answers of the library become an empty optional in count_of. Both
 * codecs build on what came before, so calls must follow the order of the sound, with a reset
 * where it breaks off.
 */
#include "voice/audio/opus.h"

#include <opus.h>

namespace voice::audio {
namespace {

struct Request {
  int number, value;
  const char* failure;
};
// Applied from the top, and the first refusal ends for_voice with its text. Two channels are
// forced because the encoder could otherwise choose mono for a voice that is the same in both.
// Without DTX, quiet blocks are encoded like others.
constexpr Request VOICE_REQUESTS[] = {
    {OPUS_SET_BITRATE_REQUEST, Encoder::VOICE_BITRATE, "Opus bitrate configuration failed"},
    {OPUS_SET_LSB_DEPTH_REQUEST, 24, "Opus LSB depth configuration failed"},
    {OPUS_SET_COMPLEXITY_REQUEST, 10, "Opus complexity configuration failed"},
    {OPUS_SET_SIGNAL_REQUEST, OPUS_SIGNAL_VOICE, "Opus signal configuration failed"},
    {OPUS_SET_FORCE_CHANNELS_REQUEST, 2, "Opus stereo configuration failed"},
    {OPUS_SET_MAX_BANDWIDTH_REQUEST, OPUS_BANDWIDTH_FULLBAND, "Opus bandwidth configuration failed"},
    {OPUS_SET_DTX_REQUEST, 0, "Opus DTX configuration failed"},
};

// 2.5 ms, the shortest frame that Opus has.
constexpr size_t LEAST_PACKET_SAMPLES = 120;

const unsigned char* bytes_of(std::string_view packet) {
  return reinterpret_cast<const unsigned char*>(packet.data());
}

std::optional<size_t> count_of(int answer) {
  return answer < 0 ? std::nullopt : std::optional<size_t>(answer);
}

}

size_t packet_samples(std::string_view packet) {
  if (packet.empty()) return BLOCK_SAMPLES;
  // The library answers a malformed packet with a negative number. It counts as one frame here, so
  // that the length stays above zero: "\xFB" without its count gives 960 samples, "\xFB\x06" gives
  // 6 * 960 = 5760.
  const int frames = std::max(opus_packet_get_nb_frames(bytes_of(packet), opus_int32(packet.size())), 1);
  return std::min<size_t>(frames * opus_packet_get_samples_per_frame(bytes_of(packet), SAMPLE_RATE),
                          MOST_PACKET_SAMPLES);
}

Encoder::Encoder()
    : codec_(opus_encoder_create(SAMPLE_RATE, 2, OPUS_APPLICATION_AUDIO, nullptr), opus_encoder_destroy) {}

Result<Encoder> Encoder::for_voice() {
  Encoder encoder;
  if (!encoder.codec_) return std::unexpected(base::Error{"Opus encoder initialization failed"});
  for (const Request& request : VOICE_REQUESTS)
    if (opus_encoder_ctl(encoder.codec_.get(), request.number, request.value) < 0)
      return std::unexpected(base::Error{request.failure});
  return encoder;
}

Result<Encoder> Encoder::for_stream() {
  Encoder encoder;
  if (!encoder.codec_) return std::unexpected(base::Error{"Stream audio encoder initialization failed"});
  // Only the bitrate is set; all else stays at the library's defaults.
  if (!encoder.set_bitrate(STREAM_BITRATE))
    return std::unexpected(base::Error{"Stream audio bitrate configuration failed"});
  return encoder;
}

bool Encoder::set_bitrate(uint32_t bitrate) {
  return opus_encoder_ctl(codec_.get(), OPUS_SET_BITRATE(opus_int32(bitrate))) >= 0;
}

bool Encoder::reset() {
  return opus_encoder_ctl(codec_.get(), OPUS_RESET_STATE) >= 0;
}

std::optional<std::string> Encoder::encode(const StereoBlock& block) {
  // The size of the buffer is also the limit given to the encoder, so no packet exceeds
  // MOST_PACKET_BYTES.
  unsigned char packet[MOST_PACKET_BYTES];
  const auto size = count_of(opus_encode_float(codec_.get(), block.data(), BLOCK_SAMPLES, packet, sizeof packet));
  if (!size) return std::nullopt;
  return std::string(packet, packet + *size);
}

std::optional<std::string> Encoder::encode(const Block& block) {
  StereoBlock stereo;
  for (size_t i = 0; i < BLOCK_SAMPLES; ++i) stereo[2 * i] = stereo[2 * i + 1] = clamped(block[i]);
  // clip_memory_ carries the clipping curve of each channel over to the next block. Without it, a
  // peak that spans two blocks would click at the seam.
  opus_pcm_soft_clip(stereo.data(), BLOCK_SAMPLES, 2, clip_memory_.data());
  return encode(stereo);
}

Decoder::Decoder(int channels)
    : codec_(opus_decoder_create(SAMPLE_RATE, channels, nullptr), opus_decoder_destroy), channels_(channels) {}

Result<Decoder> Decoder::make(int channels) {
  Decoder decoder(channels);
  if (!decoder.codec_) return std::unexpected(base::Error{"Opus decoder initialization failed"});
  return decoder;
}

std::optional<size_t> Decoder::decode(std::string_view packet, std::span<float> into) {
  if (packet.empty()) return conceal(into);  // the library would fill all of `into` with made-up sound
  // The library wants the room for each channel, not the length of `into`: 11520 floats in stereo
  // are room for 5760. The last 0 asks for no error correction data.
  return count_of(opus_decode_float(codec_.get(), bytes_of(packet), opus_int32(packet.size()), into.data(),
                                    int(into.size() / channels_), 0));
}

std::optional<size_t> Decoder::conceal(std::span<float> into) {
  opus_int32 last = 0;
  // Before the first packet there is no last duration, and a block is assumed.
  if (opus_decoder_ctl(codec_.get(), OPUS_GET_LAST_PACKET_DURATION(&last)) < 0 || last == 0) last = BLOCK_SAMPLES;
  const size_t samples = std::min(std::max<size_t>(last, LEAST_PACKET_SAMPLES), into.size() / channels_);
  // A null packet asks the decoder to carry on from the sound before.
  return count_of(opus_decode_float(codec_.get(), nullptr, 0, into.data(), int(samples), 0));
}

void Decoder::reset() {
  opus_decoder_ctl(codec_.get(), OPUS_RESET_STATE);
}

}
