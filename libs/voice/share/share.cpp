/*
 * Runs the live share of a screen, window or camera on two threads. The capture thread fills a
 * frame and swaps it into pending_; the encoding thread swaps that into held_, then encodes it for
 * sending and scales it for previews. Swapping hands the memory round without copying pixels.
 * mutex_ guards what the threads exchange, changed_ wakes them, and slow work runs unlocked on
 * data the other thread doesn't touch. The first reason stored in failure_ ends both loops.
 */
#include "voice/share/share.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include <pthread.h>

#include "base/log.h"
#include "platform/thread_priority.h"
#include "voice/share/convert.h"
#include "voice/video/bitrate.h"
#include "voice/video/picture_slot.h"

namespace voice::share {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using Lock = std::unique_lock<std::mutex>;
using RtpTicks = std::chrono::duration<int64_t, std::ratio<1, 90'000>>;

// While this many wait to be taken, no further picture is encoded, so a slow sender doesn't pile
// up old ones.
constexpr size_t MOST_QUEUED_FRAMES = 3;
constexpr uint32_t WIDEST_PREVIEW = 1280;
constexpr auto BETWEEN_PREVIEWS = 66ms, STOP_NOTICED_WITHIN = 100ms;
constexpr auto SIZE_RESTS_AFTER = 400ms;  // while an edge is dragged, the picture is fitted into the old size

class ScreenShare final : public video::VideoSource {
 public:
  ScreenShare(ShareSettings settings, Redraw redraw) : settings_(std::move(settings)), preview_(std::move(redraw)) {
    counters().width = settings_.format.width;
    counters().height = settings_.format.height;
  }

  // The loops watch failure_ and not the stop token of their jthread. Without end() the joins that
  // follow would wait for good.
  ~ScreenShare() override { end({"Screen sharing was cancelled"}); }

  void start(std::unique_ptr<capture::Stream> stream) {
    capturing_ = std::jthread([this, stream = std::move(stream)] { run_capture(*stream); });
    encoding_ = std::jthread([this] { run_screen_share(); });
  }

  // Returns the newest preview made so far and asks for another. Previews are thus scaled only
  // while somebody keeps asking.
  std::optional<Picture> preview() {
    change([&] { wants_preview_ = true; });
    return preview_.latest();
  }

  VideoFormat format() override {
    const Lock lock(mutex_);
    return format_;
  }
  video::VideoCounters& counters() override { return preview_.counters(); }
  void want_key_frame() override {
    change([&] { wants_key_frame_ = true; });
  }
  void set_bitrate(uint32_t bitrate) override {
    const Lock lock(mutex_);
    // Nobody is woken: the rate is read when the next picture is encoded.
    bitrate_ = std::clamp(bitrate, video::LEAST_BITRATE, format_.max_bitrate);
  }

  void on_frame(std::function<void()> tell) override {
    const Lock lock(mutex_);
    tell_ = std::move(tell);
  }

  void set_sending(bool is_sending) override {
    const Lock lock(mutex_);
    // Repeating the same state must not cost a key frame. A real change wakes the encoding thread,
    // which starts on the held picture or gives up its encoder.
    if (std::exchange(is_sending_, is_sending) == is_sending) return;
    wants_key_frame_ = true;
    changed_.notify_all();
  }

  Result<std::optional<video::EncodedFrame>> take() override {
    const Lock lock(mutex_);
    // A failure goes before frames that are still queued.
    if (failure_) return std::unexpected(*failure_);
    if (encoded_.empty()) return std::nullopt;
    auto frame = std::move(encoded_.front());
    encoded_.pop_front();
    return frame;
  }

  std::optional<std::string> failure() override {
    const Lock lock(mutex_);
    return failure_ ? std::optional(failure_->text) : std::nullopt;
  }

 private:
  void change(const auto& edit) {
    const Lock lock(mutex_);
    edit();
    changed_.notify_all();
  }

  // The listener is copied, since on_frame() may replace it meanwhile, and called unlocked, so
  // that it can call take(). The lock is held again on return, but the state may have changed.
  void tell(Lock& lock) {
    const auto listener = tell_;
    lock.unlock();
    if (listener) listener();
    lock.lock();
  }

  // The first reason stays.
  void end(base::Error why) {
    Lock lock(mutex_);
    if (failure_) return;
    failure_ = std::move(why);
    changed_.notify_all();
    tell(lock);
  }

  void lose_source(const base::Error& why, const char* of_screen = "The selected screen or window stopped sharing") {
    if (settings_.is_camera) {
      log::warn("voice::screen::camera", "voice camera: {}", why.text);
      return end({"The camera stopped; it may have been unplugged"});
    }
    log::warn("voice::screen::capture", "Go Live: the screen can't be shared any more ({})", why.text);
    end({of_screen});
  }

  // False: the share has ended.
  bool wait_until_due(Time due) {
    Lock lock(mutex_);
    // The first wait keeps the pace, and only a failure cuts it short. The second holds the
    // capture back until the encoding thread has taken the last frame, which the next swap would
    // otherwise put back into the capture's hands unseen.
    changed_.wait_until(lock, due, [&] { return failure_.has_value(); });
    changed_.wait(lock, [&] { return failure_ || !is_frame_pending_; });
    return !failure_;
  }

  void run_capture(capture::Stream& stream) {
    pthread_setname_np(pthread_self(), "talverno-film");
    CapturedFrame frame;
    bool has_seen_frame = false;
    for (Time due = Clock::now(); wait_until_due(due);) {
      // Stays false when no picture comes in time, which is treated like a damaged one: the loop
      // tries again.
      Result<bool> delivered = false;
      Time taken_at;
      const auto goes_on = stream.next(STOP_NOTICED_WITHIN, [&](const capture::RawPicture& picture) {
        taken_at = Clock::now();
        delivered = deliver_frame(picture, frame);
      });
      if (!goes_on) return lose_source(goes_on.error());
      if (!delivered) return lose_source(delivered.error(), "Screen capture returned an unsupported frame size");
      if (*delivered) {
        has_seen_frame = true;
        // With an interval of 40 ms and 100 due, a picture at 105 makes 140 due, so small delays
        // don't add up. One at 300 makes 320 due.
        due = std::max(due + interval_, taken_at + interval_ / 2);  // after a stall, no burst
        change([&] {
          std::swap(frame, pending_);
          is_frame_pending_ = true;
        });
      } else if (!has_seen_frame && Clock::now() > started_at_ + settings_.first_frame_within) {
        // Only before the first picture, since a screen at rest may send nothing for long.
        return end({"No screen frames received; check the selected source and screen recording permission"});
      }
    }
  }

  // A picture stays due until it is encoded and shown, since the screen may come to rest right after one that was
  // skipped.
  void run_screen_share() {
    pthread_setname_np(pthread_self(), "talverno-screen");
    thread_priority::raise(thread_priority::Kind::Video, "screen encoding");
    Time encode_at, preview_at;
    bool is_previewed = true;
    for (Lock lock(mutex_); !failure_;) {
      const Time now = Clock::now();
      if (std::exchange(is_frame_pending_, false)) {
        std::swap(held_, pending_);
        // After the swap pending_ is the previous picture, so this compares old and new. Each
        // further change of size starts the wait again.
        if (settings_.height && held_.size != pending_.size) follow_size_at_ = now + SIZE_RESTS_AFTER;
        is_encoded_ = is_previewed = false;
        encode_at = now;  // the capture has paced it
        // Lets the capture go on, which waits for is_frame_pending_ to be cleared.
        changed_.notify_all();
      }
      if (now >= follow_size_at_) {
        follow_size_at_ = Time::max();
        follow_size(lock);
      }
      // A wish for a key frame makes the held picture due again, even if the screen hasn't
      // changed.
      const bool owes_frame = is_sending_ && !held_.pixels.empty() && (!is_encoded_ || wants_key_frame_);
      const bool owes_preview = wants_preview_ && !is_previewed;
      const bool has_frame_due = owes_frame && now >= encode_at, has_preview_due = owes_preview && now >= preview_at;

      if (has_frame_due) {
        // Spaces out repeated tries with the same picture: 60 ms at an interval of 40. A new
        // picture sets encode_at back to now.
        encode_at = now + interval_ * 3 / 2;  // a moving screen brings its next picture before then
        encode(lock);
      }
      if (has_preview_due) {
        preview_at = now + BETWEEN_PREVIEWS;
        is_previewed = true;
        publish_preview(lock);
      }
      // The lock was open during the work, so a notification may have passed unheard. The state is
      // looked at again before any wait.
      if (has_frame_due || has_preview_due) continue;

      // An encoder isn't kept while nothing is sent. It is released unlocked, so that callers
      // needn't wait for it.
      if (!is_sending_ && encoder_) {
        lock.unlock();
        encoder_.reset();
        lock.lock();
      } else if (owes_frame || owes_preview || follow_size_at_ != Time::max()) {
        // Sleeps until the earliest thing owed. No condition is needed, because any wake-up just
        // runs the loop again.
        changed_.wait_until(lock, std::min({owes_frame ? encode_at : Time::max(),
                                            owes_preview ? preview_at : Time::max(), follow_size_at_}));
      } else {
        changed_.wait(lock);
      }
    }
  }

  // Otherwise a window that has grown would stay small for the viewers.
  void follow_size(Lock& lock) {
    // The height is set here, since follow_size_at_ is only armed when it is. If the new size is
    // unusable, the old format stays.
    const auto fitted = fit_format(held_.size, *settings_.height, format_.frames_per_second);
    if (!fitted || *fitted == format_) return;
    format_ = *fitted;
    counters().width = format_.width;
    counters().height = format_.height;
    is_encoded_ = false;
    wants_key_frame_ = true;
    lock.unlock();
    // An encoder has one format for life, so encode() opens a new one.
    encoder_.reset();
    lock.lock();
  }

  void encode(Lock& lock) {
    // Leaves is_encoded_ and the wish for a key frame as they are, so the picture is tried again
    // later.
    if (encoded_.size() == MOST_QUEUED_FRAMES) return void(++counters().dropped_frames);
    // Taken before unlocking. A wish that comes during encoding is kept for the next round.
    const bool wants_key_frame = std::exchange(wants_key_frame_, false);
    const VideoFormat format = format_;
    lock.unlock();
    if (!encoder_) encoder_.emplace(format, settings_.open_hardware);
    auto frame = encoder_->encode(held_, bitrate_, wants_key_frame);
    counters().backend = encoder_->back_end();
    if (!frame) end(frame.error());
    lock.lock();

    // An empty result, or a picture that isn't the key frame asked for, leaves the held picture
    // due. The encoder itself remembers that it owes a key frame.
    is_encoded_ = frame && !frame->annex_b.empty() && (frame->is_key || !wants_key_frame);
    // Sending may have been switched off while the lock was open; the result is then dropped.
    if (!frame || !is_sending_) return;
    if (frame->annex_b.empty()) return void(++counters().dropped_frames);
    // Stamped after encoding. Otherwise viewers would take a slow key frame for jitter of the network, and delay all
    // pictures for minutes.
    frame->timestamp = std::chrono::duration_cast<RtpTicks>(Clock::now() - started_at_).count();
    encoded_.push_back(std::move(*frame));
    tell(lock);
  }

  void publish_preview(Lock& lock) {
    // Cleared before the scaling, so a call to preview() in the meantime asks for a further one.
    // held_ can be read unlocked because only this thread swaps it.
    wants_preview_ = false;
    lock.unlock();
    const Size size = no_wider_than(WIDEST_PREVIEW, held_.size);
    preview_.publish(size.width, size.height, [&](std::span<uint8_t> rgba) -> Result<void> {
      scale_bgra_to_rgba(held_, size, rgba);
      return {};
    });
    lock.lock();
  }

  const ShareSettings settings_;
  const Time started_at_ = Clock::now();
  // Can stay constant, as follow_size() changes the size but not the frame rate, which must not be
  // zero.
  const Clock::duration interval_ = Clock::duration(1s) / settings_.format.frames_per_second;
  video::PictureSlot preview_;
  std::atomic<uint32_t> bitrate_ = settings_.format.max_bitrate;

  std::mutex mutex_;
  std::condition_variable changed_;
  VideoFormat format_ = settings_.format;
  CapturedFrame pending_;  // while none is pending, a used one for the capture to fill
  bool is_frame_pending_ = false, is_sending_ = false, wants_key_frame_ = true, wants_preview_ = true;
  std::deque<video::EncodedFrame> encoded_;
  std::optional<base::Error> failure_;
  std::function<void()> tell_;

  // Only for the encoding thread.
  CapturedFrame held_;
  Time follow_size_at_ = Time::max();
  bool is_encoded_ = false;
  std::optional<ScreenEncoder> encoder_;

  std::jthread capturing_, encoding_;  // last, so that they end first
};

}

Result<VideoFormat> fit_format(Size source, uint32_t wished_height, uint32_t frames_per_second) {
  constexpr uint64_t WIDEST = 3840, TALLEST = 2160;
  if (source.width < 2 || source.height < 2)
    return std::unexpected(base::Error{"Selected source dimensions are unavailable"});
  // Never enlarges the source. A wish of 0 keeps its height.
  uint64_t height = wished_height == 0 ? source.height : std::clamp(wished_height, 2u, source.height);
  uint64_t width = (source.width * height + source.height / 2) / source.height;
  // exchange() gives the old width for the division while storing the limit. 5120x1440 becomes
  // 3840 wide and 1440 * 3840 / 5120 = 1080 high.
  if (width > WIDEST) height = height * WIDEST / std::exchange(width, WIDEST);
  if (height > TALLEST) width = width * TALLEST / std::exchange(height, TALLEST);

  // Rounds down to an even length, which convert_frame requires, but not below 2.
  const auto even = [](uint64_t length) { return std::max(uint32_t(length) & ~1u, 2u); };
  return VideoFormat{even(width), even(height), frames_per_second,
                     video::target_bitrate(even(width), even(height), frames_per_second)};
}

Result<Capture> start_screen_share(std::unique_ptr<capture::Stream> stream, ShareSettings settings, Redraw redraw) {
  const auto share = std::make_shared<ScreenShare>(std::move(settings), std::move(redraw));
  // Starting a thread can throw. If the capture already runs by then, destroying the share ends
  // and joins it.
  try {
    share->start(std::move(stream));
  } catch (const std::system_error&) {
    return std::unexpected(base::Error{"Could not start screen capture worker"});
  }
  // The source and the preview function each hold the share, so it runs until both are gone.
  return Capture{share, [share] { return share->preview(); }};
}

}
