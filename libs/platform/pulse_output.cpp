#include <algorithm>

#include <pulse/pulseaudio.h>

#include "platform/audio_devices.h"
#include "platform/product.h"
#include "platform/sound_module.h"

namespace sound_output {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds BUFFERED = 80ms, LONGEST_WAIT = 2s;

// Runs libpulse's event loop itself, so it needs no thread or lock.
class PulseOutput : public Output {
 public:
  ~PulseOutput() override {
    if (stream_) {
      pa_stream_disconnect(stream_);
      pa_stream_unref(stream_);
    }
    if (context_) {
      pa_context_disconnect(context_);
      pa_context_unref(context_);
    }
    pa_mainloop_free(loop_);
  }

  Result<void> open(int rate, int channels, const char* purpose, const char* sink) {
    context_ = pa_context_new(pa_mainloop_get_api(loop_), product::NAME);
    if (pa_context_connect(context_, nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0) return failure();
    const auto connected = [this] { return pa_context_get_state(context_) == PA_CONTEXT_READY; };
    if (auto done = turn_until(connected); !done) return done;

    const pa_sample_spec form{PA_SAMPLE_FLOAT32NE, uint32_t(rate), uint8_t(channels)};
    frame_bytes_ = pa_frame_size(&form);
    const auto buffered = uint32_t(pa_usec_to_bytes(std::chrono::microseconds(BUFFERED).count(), &form));
    constexpr auto ANY = uint32_t(-1);
    const pa_buffer_attr buffer{ANY, buffered, ANY, ANY, ANY};
    stream_ = pa_stream_new(context_, purpose, &form, nullptr);
    if (!stream_) return failure();
    const auto flags =
        pa_stream_flags_t(PA_STREAM_INTERPOLATE_TIMING | PA_STREAM_AUTO_TIMING_UPDATE | PA_STREAM_ADJUST_LATENCY);
    if (pa_stream_connect_playback(stream_, sink, &buffer, flags, nullptr, nullptr) < 0) return failure();
    return turn_until([this] { return pa_stream_get_state(stream_) == PA_STREAM_READY && knows_delay(); });
  }

  Result<void> write(std::span<const float> samples) override {
    auto rest = std::as_bytes(samples);
    while (!rest.empty()) {
      if (auto room = turn_until([this] { return room_for_frames() > 0; }); !room) return room;
      const size_t part = std::min(rest.size(), room_for_frames());
      if (pa_stream_write(stream_, rest.data(), part, nullptr, 0, PA_SEEK_RELATIVE) < 0) return failure();
      rest = rest.subspan(part);
    }
    pa_mainloop_iterate(loop_, 0, nullptr);  // sends the samples
    return {};
  }

  std::chrono::microseconds delay() override {
    pa_usec_t delay = 0;
    int negative = 0;
    if (pa_stream_get_latency(stream_, &delay, &negative) < 0) return BUFFERED;
    return negative ? 0us : std::chrono::microseconds(delay);
  }

 private:
  bool knows_delay() const { return pa_stream_get_timing_info(stream_) != nullptr; }

  size_t room_for_frames() const {
    const size_t room = pa_stream_writable_size(stream_);
    return room == size_t(-1) ? 0 : room / frame_bytes_ * frame_bytes_;
  }

  bool is_alive() const {
    return PA_CONTEXT_IS_GOOD(pa_context_get_state(context_)) &&
           (!stream_ || PA_STREAM_IS_GOOD(pa_stream_get_state(stream_)));
  }

  template <class Done> Result<void> turn_until(Done done) {
    for (const auto end = Clock::now() + LONGEST_WAIT; !done();) {
      const auto left = std::chrono::duration_cast<std::chrono::microseconds>(end - Clock::now());
      if (!is_alive()) return failure();
      if (left <= 0us) return std::unexpected(base::Error{"the sound device doesn't answer"});
      if (pa_mainloop_prepare(loop_, int(left.count())) < 0 || pa_mainloop_poll(loop_) < 0 ||
          pa_mainloop_dispatch(loop_) < 0)
        return failure();
    }
    return {};
  }

  std::unexpected<base::Error> failure() const {
    return std::unexpected(base::Error{pa_strerror(pa_context_errno(context_))});
  }

  pa_mainloop* loop_ = pa_mainloop_new();
  pa_context* context_ = nullptr;
  pa_stream* stream_ = nullptr;
  size_t frame_bytes_ = 1;
};

}

namespace in_module {

Result<std::unique_ptr<Output>> open(int rate, int channels, const char* purpose, std::string_view device) {
  const std::string sink(device.starts_with(audio_devices::ID_PREFIX) ? device.substr(audio_devices::ID_PREFIX.size())
                                                                      : "");
  auto output = std::make_unique<PulseOutput>();
  const auto opened = output->open(rate, channels, purpose, sink.empty() ? nullptr : sink.c_str());
  if (opened) return output;
  return sink.empty() ? std::unexpected(opened.error()) : in_module::open(rate, channels, purpose, {});
}

}

}
