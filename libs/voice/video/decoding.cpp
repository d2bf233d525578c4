#include "voice/video/decoding.h"

#include <algorithm>

#include "base/log.h"
#include "voice/video/annex_b.h"
#include "voice/video/sps.h"

namespace voice::video {
namespace {

using namespace std::chrono_literals;

constexpr Time::duration STALE_AFTER = 300ms, SHOWN_AT_LEAST_EVERY = 100ms, HARDWARE_RESTS_FOR = 30s;
constexpr int MOST_FRAMES_WITHOUT_PICTURE = 9;
constexpr uint32_t LONGEST_SIDE = 3840, MOST_PIXELS = 3840 * 2160, WIDEST_SHOWN = 2560;

}

Decoding::~Decoding() {
  if (room_) room_->leave(this);
}

bool Decoding::decode(const Frame& frame, Backlog backlog, Time now) {
  if (!frame.is_key && awaits_key_frame_) {
    ++slot_.counters().dropped_frames;
    return true;  // a key frame has been asked for
  }
  const bool is_stale = !frame.is_key && backlog.waited > STALE_AFTER;
  const bool shows = !backlog.has_more || now - last_shown_at_ >= SHOWN_AT_LEAST_EVERY;
  const bool has_room = has_room_for(frame);
  if (!has_room) {
    decoder_.reset();
    slot_.refuse();
  }
  awaits_key_frame_ = is_stale || !has_room || !try_decoders(frame, shows, now);
  if (awaits_key_frame_)
    ++slot_.counters().dropped_frames;
  else
    slot_.counters().backend = backend_;
  return !awaits_key_frame_;
}

// Checked before a decoder sees the frame, since it allocates memory for whatever an SPS names.
bool Decoding::has_room_for(const Frame& frame) {
  constexpr uint32_t MOST_CODED_PIXELS = MOST_PIXELS + 2 * 32 * LONGEST_SIDE;  // with what is cropped
  constexpr uint32_t MOST_KEPT_PIXELS = 184'320 * 16 * 16;                     // as level 5.1 of the standard allows
  const auto is_bearable = [&](std::string_view unit) {
    if (unit_type(unit) != SPS) return true;
    const auto size = coded_size(unit);
    if (!size) return false;
    kept_pixels_ = size->width * size->height * size->reference_frames;
    return std::max(size->width, size->height) <= LONGEST_SIDE && size->width * size->height <= MOST_CODED_PIXELS &&
           kept_pixels_ <= MOST_KEPT_PIXELS;
  };
  const auto units = split_annex_b(frame.annex_b);
  const bool is_readable = units && std::ranges::all_of(*units, is_bearable);
  return is_readable && (!room_ || room_->holds(this, kept_pixels_));
}

// At most three tries: the decoder in use, a fresh one of its kind, and OpenH264 in place of the hardware.
bool Decoding::try_decoders(const Frame& frame, bool shows, Time now) {
  for (bool is_first_try = true;; is_first_try = false) {
    choose_decoder(frame.is_key, now);
    if (!decoder_) return false;
    const auto decoded = decoder_->decode(
        frame.annex_b, [&](const DecodedPicture& picture) { return deliver_picture(picture, shows, now); });
    if (decoded && (has_delivered_ || ++frames_without_picture_ <= MOST_FRAMES_WITHOUT_PICTURE)) return true;

    log::debug("voice::video", "decode: {}", decoded ? "no picture comes" : decoded.error().text);
    decoder_.reset();
    const bool deserves_another_try = has_delivered_ && is_first_try;
    if (backend_ == Backend::Hardware && !deserves_another_try) next_hardware_try_at_ = now + HARDWARE_RESTS_FOR;
    if (!frame.is_key || (backend_ == Backend::OpenH264 && !deserves_another_try)) return false;
  }
}

void Decoding::choose_decoder(bool is_key, Time now) {
  const auto use = [&](std::unique_ptr<H264Decoder> decoder, Backend backend) {
    decoder_ = std::move(decoder);
    backend_ = backend;
    has_delivered_ = false;
    frames_without_picture_ = 0;
  };
  const bool may_change = !decoder_ || (is_key && backend_ != Backend::Hardware);
  if (may_change && open_hardware_ && now >= next_hardware_try_at_) {
    if (auto hardware = open_hardware_(ending_)) return use(std::move(hardware), Backend::Hardware);
    next_hardware_try_at_ = now + HARDWARE_RESTS_FOR;
  }
  if (!decoder_ && open_software_) use(open_software_(ending_), Backend::OpenH264);
}

Result<void> Decoding::deliver_picture(const DecodedPicture& picture, bool shows, Time now) {
  if (std::max(picture.width, picture.height) > LONGEST_SIDE || picture.width * picture.height > MOST_PIXELS)
    return std::unexpected(base::Error{"Video picture exceeds the supported size"});
  if (const auto valid = validate_decoded_picture(picture); !valid) return valid;

  has_delivered_ = true;
  VideoCounters& counters = slot_.counters();
  counters.width = picture.width;
  counters.height = picture.height;
  ++counters.frames;
  if (!shows) return {};

  const uint32_t width = std::min({picture.width, WIDEST_SHOWN, slot_.width_in_box(picture.width, picture.height)});
  const uint32_t height = std::max((picture.height * width + picture.width / 2) / picture.width, 1u);
  last_shown_at_ = now;
  return slot_.publish(width, height,
                       [&](std::span<uint8_t> rgba) { return convert_picture_to_rgba(picture, width, height, rgba); });
}

}
