#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "base/result.h"
#include "voice/session/track.h"
#include "voice/video/counters.h"

namespace voice::video {

constexpr size_t MOST_ENCODED_BYTES = 2 << 20;

struct EncodedFrame {
  std::string annex_b;
  uint32_t timestamp = 0;  // 90 kHz
  bool is_key = false;
};

// A camera, a shared screen or a test's clip, as the sender sees it. No function waits. Any thread may call: a camera
// outlives its connection, and for a moment the old one and the new one both hold it.
class VideoSource {
 public:
  virtual ~VideoSource() = default;

  virtual VideoFormat format() = 0;
  virtual VideoCounters& counters() = 0;
  virtual void on_frame(std::function<void()>) = 0;  // to be called whenever `take` has news

  virtual void set_sending(bool) = 0;  // off at first; while off, nothing is encoded
  virtual void want_key_frame() = 0;
  virtual void set_bitrate(uint32_t) = 0;

  virtual Result<std::optional<EncodedFrame>> take() = 0;  // an error, now and ever after: it has ended
  virtual std::optional<std::string> failure() = 0;        // that error, without taking a frame
};

}
