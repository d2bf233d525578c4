/*
 * Plays the part of a camera or screen: it draws numbered pictures, encodes them as H.264 and
 * hands them to whoever calls take(). film() works out which picture is due, encodes it without
 * holding the lock, then queues it and notifies. Tests call film() with a made clock, while play()
 * does it on a thread with the real one. The number is drawn into the picture as bright and dark
 * blocks, so number_in() can read it back after decoding and filmed_at() can tell its age.
 */
#include "voice/testing/clip.h"

#include <algorithm>
#include <utility>

#include "voice/video/bitrate.h"

namespace voice::testing {
namespace {

using namespace std::chrono_literals;

// Beyond this a picture is dropped before it is encoded, so the encoder's chain of frames stays
// whole.
constexpr size_t MOST_WAITING = 3;

// The top quarter holds two rows of blocks: the number's bits, and below them their opposites.
constexpr uint32_t BITS = 16, ROWS = 8;

// Mixes the position by multiplications that wrap at 32 bits. The top five bits are kept, so the
// result lies between 0 and 31.
uint8_t grain(uint32_t x, uint32_t y) {
  const uint32_t mixed = (x * 73'856'093 ^ y * 19'349'663) * 2'654'435'761u;
  return mixed >> 27;
}

}

Clip::Clip(uint32_t width, uint32_t height, uint32_t frames_per_second)
    : format_{width, height, frames_per_second, video::target_bitrate(width, height, frames_per_second)},
      bitrate_(format_.max_bitrate) {
  counters_.width = width;
  counters_.height = height;
  counters_.backend = video::Backend::OpenH264;
}

Clip::~Clip() {
  // The thread looks at this only between pictures, so the join may take as long as one picture
  // lasts.
  is_ending_ = true;
  if (player_.joinable()) player_.join();
}

void Clip::film(Time now) {
  const auto number = take_due_number(now);
  if (!number) return;
  video::EncodedFrame frame = encode(*number);
  if (frame.annex_b.empty())
    ++counters_.dropped_frames;
  else
    change([&] { frames_.push_back(std::move(frame)); });
}

void Clip::play() {
  // May be called once only, since assigning to a running std::thread ends the program. film()
  // sets the start before filmed_at() needs it.
  player_ = std::thread([this] {
    while (!is_ending_) {
      film(std::chrono::steady_clock::now());
      std::this_thread::sleep_until(filmed_at(number() + 1));
    }
  });
}

void Clip::end(std::string why) {
  change([&] { failure_ = std::move(why); });
}

uint32_t Clip::number() const {
  const std::lock_guard lock(mutex_);
  return number_;
}

Time Clip::filmed_at(uint32_t number) const {
  const std::lock_guard lock(mutex_);
  // Numbers start at 1. Before the first film() there is no start, and value() throws.
  return start_.value() + Time::duration(1s) * (number - 1) / format_.frames_per_second;
}

std::optional<uint32_t> Clip::number_in(const Picture& picture) {
  const auto is_bright = [&](uint32_t bit, uint32_t row) {
    // Looks at the green value in the middle of a block, where compression blurs least. At a width
    // of 320, bit 0 is read at x = 320 / 32 = 10.
    const size_t x = (2 * bit + 1) * picture.width / (2 * BITS), y = (2 * row + 1) * picture.height / (2 * ROWS);
    return picture.rgba[(y * picture.width + x) * 4 + 1] > 127;
  };
  uint32_t number = 0;
  for (uint32_t bit = 0; bit < BITS; ++bit) {
    // The rows must be opposites. A grey or smeared picture fails this for some bit and gives no
    // number instead of a wrong one.
    if (is_bright(bit, 0) == is_bright(bit, 1)) return {};
    number |= is_bright(bit, 0) << bit;
  }
  return number;
}

// The pattern drifts and its grain boils, so that the encoder has use for its bit rate, as with a real camera.
std::vector<uint8_t> Clip::draw_i420(uint32_t width, uint32_t height, uint32_t number) {
  std::vector<uint8_t> i420(size_t{width} * height * 3 / 2, 128);
  for (uint32_t y = 0; y < height; ++y) {
    uint8_t* const line = &i420[size_t{y} * width];
    // The number 5 makes blocks 0 and 2 bright in the upper row and dark in the lower. 235 and 16
    // are white and black in video range.
    if (const uint32_t row = y * ROWS / height; row < 2) {
      for (uint32_t bit = 0; bit < BITS; ++bit)
        std::fill(line + bit * width / BITS, line + (bit + 1) * width / BITS, (number >> bit & 1) != row ? 235 : 16);
    } else {
      // The coarse pattern moves two pixels per picture, and the fine one is new in each. The sum
      // runs from 60 to 60 + 93 + 10 = 163, so it fits a byte.
      for (uint32_t x = 0; x < width; ++x)
        line[x] = 60 + 3 * grain((x + 2 * number) / 16, y / 16) + grain(x / 4 + 977 * number, y / 4) / 3;
    }
  }
  return i420;
}

void Clip::on_frame(std::function<void()> on_frame) {
  const std::lock_guard lock(mutex_);
  on_frame_ = std::move(on_frame);
}

Result<std::optional<video::EncodedFrame>> Clip::take() {
  const std::lock_guard lock(mutex_);
  // A failure comes before any frames still waiting.
  if (failure_) return std::unexpected(base::Error{*failure_});
  if (frames_.empty()) return std::nullopt;
  video::EncodedFrame frame = std::move(frames_.front());
  frames_.pop_front();
  return frame;
}

std::optional<std::string> Clip::failure() {
  const std::lock_guard lock(mutex_);
  return failure_;
}

std::optional<uint32_t> Clip::take_due_number(Time now) {
  const std::lock_guard lock(mutex_);
  if (!start_) start_ = now;
  // The microsecond makes up for rounding. At thirty a second, picture 2 is filmed at 33.333333
  // ms, and 30 times that falls just short of a second, which would still give 1.
  const uint32_t due = (now - *start_ + 1us) * format_.frames_per_second / 1s + 1;
  // The number moves on even while nothing is sent, so it keeps matching the time. After a long
  // gap only the latest picture is due.
  if (std::exchange(number_, due) == due || !is_sending_) return {};
  if (frames_.size() < MOST_WAITING) return due;
  ++counters_.dropped_frames;
  return {};
}

video::EncodedFrame Clip::encode(uint32_t number) {
  const double change = double(bitrate_) / encoder_bitrate_;
  // Small changes of the bit rate are ignored, as a new encoder has to start over. From 1000
  // kbit/s it takes a fall to 850 or a rise to 1250.
  if (!encoder_ || change <= 0.85 || change >= 1.25) {
    encoder_bitrate_ = bitrate_;
    encoder_ = share::SoftwareEncoder::open(format_, encoder_bitrate_).value();
  }
  // The wish is taken before encoding, so one that comes meanwhile is kept for the next picture.
  // If no key frame came out, it is put back.
  const bool wants_key_frame = wants_key_frame_.exchange(false);
  auto frame = encoder_->encode(draw_i420(format_.width, format_.height, number), wants_key_frame).value();
  if (wants_key_frame && !frame.is_key) wants_key_frame_ = true;
  // In 32 bits the product would overflow from picture 47,722 on.
  frame.timestamp = uint64_t{number} * 90'000 / format_.frames_per_second;
  return frame;
}

void Clip::change(const std::function<void()>& what) {
  std::unique_lock lock(mutex_);
  what();
  // Copied under the lock and called without it, because the callback may call take(), which locks
  // the same mutex.
  const auto on_frame = on_frame_;
  lock.unlock();
  if (on_frame) on_frame();
}

}
