/*
 * Encodes one picture at a time, in hardware while that works and in software afterwards. When the
 * hardware fails, encode() gives the same picture to the software, so none is lost.
 * owes_key_frame_ carries the wish for a key frame over skipped pictures and changes of encoder,
 * until a key frame comes out. Both ways fill yuv_ anew, because their chroma order differs.
 */
#include "voice/share/encoder.h"

#include "base/log.h"
#include "voice/share/convert.h"
#include "voice/video/annex_b.h"

namespace voice::share {

Result<video::EncodedFrame> ScreenEncoder::encode(const CapturedFrame& frame, uint32_t bitrate, bool wants_key_frame) {
  apply_bitrate(bitrate);
  owes_key_frame_ |= wants_key_frame;
  auto by_hardware = hardware_ ? encode_in_hardware(frame) : std::nullopt;
  auto encoded = by_hardware ? std::move(*by_hardware) : encode_in_software(frame);
  if (encoded && encoded->is_key) owes_key_frame_ = false;
  return encoded;
}

void ScreenEncoder::apply_bitrate(uint32_t bitrate) {
  const uint64_t percent = uint64_t{bitrate} * 100;
  // From a rate of 1000, anything from 851 to 1249 changes nothing. The initial rate of 0 never
  // passes this test, so the first call opens an encoder.
  if (percent > uint64_t{bitrate_} * 85 && percent < uint64_t{bitrate_} * 125) return;
  bitrate_ = bitrate;
  owes_key_frame_ = true;
  software_.reset();
  hardware_.reset();  // first: a card has few sessions
  if (open_hardware_) hardware_ = open_hardware_(format_, bitrate);
  // An opener that gave nothing isn't asked again at the next change of rate.
  if (!hardware_) open_hardware_ = {};
}

// None: the hardware has failed.
std::optional<video::EncodedFrame> ScreenEncoder::encode_in_hardware(const CapturedFrame& frame) {
  convert_frame(frame, {format_.width, format_.height}, Chroma::Nv12, yuv_);
  auto bytes = hardware_->encode(yuv_, owes_key_frame_);
  if (bytes && bytes->size() > video::MOST_ENCODED_BYTES) {
    // The encoder goes on, but its next pictures could refer to the one dropped here, so a key
    // frame has to follow.
    owes_key_frame_ = true;
    return video::EncodedFrame{};
  }
  const auto valid = bytes ? video::validate_annex_b_frame(*bytes) : std::unexpected(bytes.error());
  if (valid) {
    const bool is_key = video::is_h264_keyframe(*bytes);
    return video::EncodedFrame{.annex_b = std::move(*bytes), .is_key = is_key};
  }
  log::warn("voice::screen", "video: going on with OpenH264 ({})", valid.error().text);
  hardware_.reset();
  open_hardware_ = {};
  owes_key_frame_ = true;
  return {};
}

Result<video::EncodedFrame> ScreenEncoder::encode_in_software(const CapturedFrame& frame) {
  if (!software_) {
    auto opened = SoftwareEncoder::open(format_, bitrate_);
    if (!opened) return std::unexpected(opened.error());
    software_ = std::move(*opened);
  }
  convert_frame(frame, {format_.width, format_.height}, Chroma::I420, yuv_);
  return software_->encode(yuv_, owes_key_frame_);
}

}
