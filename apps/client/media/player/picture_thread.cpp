/*
 * Decodes a film's pictures on a thread of its own and hands them to the interface when their time
 * comes. The loop in `play` waits for work and gets a picture through `next`; `show` then holds it
 * until the playback's clock reaches it. Decoding runs without the playback's lock, so jumps are
 * noticed by comparing the count of seeks with the numbers kept here. If playing over the network
 * fails, `run` waits for the whole file and tries once more.
 */
#include <algorithm>
#include <utility>

#include "base/log.h"
#include "media/decoding/film.h"
#include "media/player/playback.h"

namespace player {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr media_files::Bounds LARGEST{1280, 720};

class PictureThread {
 public:
  PictureThread(Playback& playback, const Source& source) : playback_(playback), source_(source) {}

  void run() {
    // Both values are atomic, so the source can ask this without the playback's lock.
    bytes_ = source_.open([this] { return playback_.released || is_sought_anew(); });
    auto ended = play();
    if (!ended && source_.film && source_.film->becomes_whole([this] { return playback_.released.load(); })) {
      log::info("talverno::video_player", "video: couldn't play it on its way ({})", ended.error().text);
      reader_.reset();
      ended = play();
    }
    const bool is_here = shown_any_ || !source_.film || !source_.film->has_failed();
    if (!ended) playback_.fail(is_here ? "Couldn't play the video: {e}" : playback_.not_loaded, ended.error().text);
  }

 private:
  Result<void> go_on() {
    if (reader_) return {};
    auto opened = decoding::open_video(*bytes_, LARGEST);
    if (!opened) return std::unexpected(opened.error());
    reader_ = std::move(*opened);
    {
      const std::lock_guard lock(playback_.mutex);
      playback_.duration = reader_->duration;
    }
    // `place` takes the lock itself, so the block above has to end first.
    const auto place = playback_.place();
    return place.count() > 0 ? reader_->seek(place) : Result<void>();
  }

  Result<void> play() {
    while (wait_for_work()) {
      // Noted before decoding, so that a jump during it makes is_sought_anew true and the source
      // gives up its read.
      known_seeks_ = playback_.seeks;
      playback_.note_wait(Clock::now());
      auto frame = next();
      playback_.note_wait({});
      if (!frame && is_sought_anew()) {  // the user has jumped elsewhere meanwhile
        // go_on then opens a new reader at the playback's position, which the jump has already
        // set.
        reader_.reset();
        continue;
      }
      if (!frame) return std::unexpected(frame.error());
      // After a late picture has set this to 3, the next three are read without asking for an
      // image, and the fourth can be shown again.
      if (to_skip_ > 0) --to_skip_;
      if (!*frame) {
        if (!shown_any_) return std::unexpected(base::Error{"it has no pictures"});
        finish();
      } else if ((*frame)->image) {
        show(**frame);
      }
    }
    return {};
  }

  Result<std::optional<decoding::ShownPicture>> next() {
    if (auto opened = go_on(); !opened) return std::unexpected(opened.error());
    if (auto sought = follow_seek(); !sought) return std::unexpected(sought.error());
    return reader_->next(to_skip_ == 0);
  }

  bool is_sought_anew() const { return playback_.seeks != known_seeks_; }

  // While the playback rests, only one picture is due: that of the place to which the user jumped last. False: the
  // player was closed.
  bool wait_for_work() {
    std::unique_lock lock(playback_.mutex);
    const auto is_due = [&] { return is_interrupted() || !playback_.rests() || needs_picture_; };
    // After ten seconds of rest the decoder goes, and without the lock, so that the interface
    // isn't held up by it. A change in the meantime isn't lost, because the second wait checks the
    // condition first.
    if (!playback_.wait_a_while(lock, is_due)) {
      lock.unlock();
      reader_.reset();
      lock.lock();
      playback_.changed.wait(lock, is_due);
    }
    return !playback_.released;
  }

  bool is_interrupted() const { return playback_.released || playback_.seeks != seeks_; }

  Result<void> follow_seek() {
    auto target = playback_.take_seek(seeks_);
    if (!target) return {};
    // With a duration of 10 s, a jump to the end goes to 9.9 s. A film shorter than 100 ms gives 0
    // s.
    constexpr Seconds LAST_PICTURE = 100ms;  // at the very end there is none
    if (reader_->duration)
      target = std::clamp<Seconds>(*target, 0s, std::max<Seconds>(*reader_->duration - LAST_PICTURE, 0s));
    needs_picture_ = true;
    to_skip_ = 0;
    return reader_->seek(std::chrono::duration_cast<std::chrono::microseconds>(*target));
  }

  void show(const decoding::ShownPicture& frame) {
    std::unique_lock lock(playback_.mutex);
    if (is_interrupted()) return;  // so that no clock starts at the old place
    if (!playback_.rests()) wait_until_due(lock, frame.time);
    if (is_interrupted()) return;
    // If the last picture is still there, the interface hasn't fetched it yet, and no further
    // redraw is requested.
    const bool is_watched = !std::exchange(playback_.picture, frame.image);  // the last picture was taken
    playback_.position = frame.time;
    playback_.loading = false;
    if (is_watched) playback_.redraw();
    shown_any_ = true;
    needs_picture_ = false;
  }

  // The first picture after a rest starts the clock, and so does one for which the network took long.
  void wait_until_due(std::unique_lock<std::mutex>& lock, Seconds time) {
    // A picture due at 12 s is shown as usual if it is here at 12.03 s. At 12.2 s it is shown too,
    // but the next few are left out. After 13 s the clock stops until the network has a reserve.
    constexpr std::chrono::milliseconds LATE = 50ms, TOO_LATE = 1s;
    constexpr int SKIPPED = 3;
    auto& clock = playback_.clock;
    if (clock && Clock::now() - clock->due(time) > TOO_LATE)
      playback_.let_network_gather(lock, *bytes_, [&] { return is_interrupted(); });
    if (is_interrupted() || playback_.rests()) return;
    const auto now = Clock::now();
    if (!clock) {
      clock = {now, time};
      playback_.changed.notify_all();
    }
    const auto due = clock->due(time);
    if (now - due > LATE) to_skip_ = SKIPPED;
    playback_.changed.wait_until(lock, due, [&] { return is_interrupted() || playback_.rests(); });
  }

  // The sound may go on for a while after the last picture.
  void finish() {
    std::unique_lock lock(playback_.mutex);
    if (is_interrupted()) return;
    if (playback_.duration && playback_.sound_goes_on && !playback_.rests()) {
      if (!playback_.clock) playback_.clock = {Clock::now(), playback_.position};
      playback_.changed.notify_all();
      // A copy, since a pause or a jump resets the clock during the wait.
      const Anchor clock = *playback_.clock;
      playback_.changed.wait_until(lock, clock.due(*playback_.duration),
                                   [&] { return is_interrupted() || playback_.rests() || !playback_.sound_goes_on; });
      if (is_interrupted()) return;
      // A pause leaves `ended` unset. The position is kept, so that afterwards `play` comes to the
      // end once more and a new clock goes on from here.
      playback_.position = std::min(clock.position_at(Clock::now()), *playback_.duration);
      if (playback_.rests()) return;
    }
    playback_.ended = true;
    playback_.clock.reset();
    playback_.changed.notify_all();
    playback_.redraw();
    // Otherwise wait_for_work would find work at the end again and again.
    needs_picture_ = false;
  }

  Playback& playback_;
  const Source& source_;
  std::shared_ptr<media_files::Source> bytes_;
  std::unique_ptr<decoding::PictureReader> reader_;  // none after a long rest
  uint64_t seeks_ = 0;                               // the last one that this thread has followed
  uint64_t known_seeks_ = 0;                         // their number when it began with the next picture
  bool needs_picture_ = true, shown_any_ = false;
  int to_skip_ = 0;  // pictures to leave out, since it is late
};

}

void show_pictures(Playback& playback, const Source& source) {
  PictureThread(playback, source).run();
}

}
