#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "voice/share/software_encoder.h"
#include "voice/video/source.h"

namespace voice::testing {

// A camera that films a number, 1 and upwards, drawn as blocks over a moving pattern.
//
//   pair.run(2s, [&] { clip->film(pair.now()); });   // on a made clock; or clip->play() on the real one
//   Clip::number_in(*slot->latest());
class Clip final : public video::VideoSource {
 public:
  explicit Clip(uint32_t width = 320, uint32_t height = 180, uint32_t frames_per_second = 30);
  ~Clip() override;

  void film(Time now);  // the picture that is due, if one is; the first call sets the clock going
  void play();          // films on a thread of its own
  void end(std::string why);

  uint32_t number() const;                // of the newest picture
  Time filmed_at(uint32_t number) const;  // when it was due

  // Also of a picture that was scaled. None: it shows no number, or a damaged one.
  static std::optional<uint32_t> number_in(const Picture&);
  static std::vector<uint8_t> draw_i420(uint32_t width, uint32_t height, uint32_t number);

  VideoFormat format() override { return format_; }
  video::VideoCounters& counters() override { return counters_; }
  void on_frame(std::function<void()>) override;
  void set_sending(bool is_sending) override { is_sending_ = is_sending; }
  void want_key_frame() override { wants_key_frame_ = true; }
  void set_bitrate(uint32_t bitrate) override { bitrate_ = bitrate; }
  Result<std::optional<video::EncodedFrame>> take() override;
  std::optional<std::string> failure() override;

  uint32_t bitrate() const { return bitrate_; }
  bool is_sending() const { return is_sending_; }

 private:
  std::optional<uint32_t> take_due_number(Time);
  video::EncodedFrame encode(uint32_t number);
  void change(const std::function<void()>&);

  const VideoFormat format_;
  video::VideoCounters counters_;
  std::atomic<bool> is_sending_ = false, wants_key_frame_ = true, is_ending_ = false;
  std::atomic<uint32_t> bitrate_;

  std::optional<share::SoftwareEncoder> encoder_;  // this and the next: only for the thread that films
  uint32_t encoder_bitrate_ = 0;

  mutable std::mutex mutex_;
  std::optional<Time> start_;
  uint32_t number_ = 0;
  std::deque<video::EncodedFrame> frames_;
  std::optional<std::string> failure_;
  std::function<void()> on_frame_;

  std::thread player_;
};

}
