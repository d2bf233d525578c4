#include <algorithm>
#include <utility>

#include "base/log.h"
#include "media/decoding/film.h"
#include "media/player/playback.h"
#include "platform/sound_output.h"

namespace player {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr media_files::SoundForm FORM;

size_t samples_in(Seconds length) {
  return size_t(length.count() * FORM.rate) * FORM.channels;
}

class SoundThread {
 public:
  SoundThread(Playback& playback, const Source& source, bool leads)
      : playback_(playback), source_(source), leads_(leads) {}

  void run() {
    bytes_ = source_.open([this] { return playback_.released || is_sought_anew(); });
    auto opened = open();
    while (!opened && is_sought_anew()) opened = open();
    if (!opened) {
      give_up("Can't play this file: {e}", opened.error());
      return;
    }
    if (leads_) {
      const std::lock_guard lock(playback_.mutex);
      playback_.duration = reader_->duration;
    }
    while (wait_for_turn())
      if (!play()) return;
  }

 private:
  Result<void> open() {
    known_seeks_ = playback_.seeks;
    auto opened = decoding::open_sound(*bytes_, FORM);
    if (!opened && becomes_whole()) opened = decoding::open_sound(*bytes_, FORM);
    if (!opened) return std::unexpected(opened.error());
    reader_ = std::move(*opened);
    return {};
  }

  bool becomes_whole() const {
    return source_.film && source_.film->becomes_whole([this] { return playback_.released.load(); });
  }

  // Only a sound file shows an error. A video without sound plays silently.
  bool give_up(const char* what, const base::Error& error) {
    log::debug("talverno::video_player", "no sound: {}", error.text);
    {
      const std::lock_guard lock(playback_.mutex);
      playback_.sound_goes_on = false;
      playback_.changed.notify_all();
    }
    if (leads_) playback_.fail(what, error.text);
    return false;
  }

  bool is_due() const {
    if (playback_.released) return true;
    if (leads_) return !playback_.rests();
    return playback_.clock && (!at_end_ || playback_.seeks != seeks_);
  }

  // False: the player was closed. While nothing plays, other programs may use the device.
  bool wait_for_turn() {
    std::unique_lock lock(playback_.mutex);
    if (!is_due()) {
      lock.unlock();
      output_.reset();
      lock.lock();
      while (!playback_.wait_a_while(lock, [&] { return is_due(); })) {
        if (playback_.loading) continue;  // the sound is needed as soon as loading ends
        lock.unlock();
        reader_.reset();
        lock.lock();
        playback_.changed.wait(lock, [&] { return is_due(); });
      }
      heard_ = 0;
    }
    clock_ = playback_.clock;
    return !playback_.released;
  }

  Result<void> go_on() {
    if (reader_) return {};
    if (auto opened = open(); !opened) return opened;
    piece_.reset();
    return reader_->seek(playback_.place());
  }

  bool play() {
    constexpr auto TOO_LONG = 300ms;
    known_seeks_ = playback_.seeks;
    const auto begun = Clock::now();
    if (leads_) playback_.note_wait(begun);
    const auto read = read_piece();
    if (leads_) playback_.note_wait({});
    if (!read) {
      if (!is_sought_anew()) return give_up("Can't play this file: {e}", read.error());
      reader_.reset();  // the user has jumped elsewhere meanwhile
      return true;
    }
    if (!piece_) {
      finish();
      return true;
    }
    if (leads_ && output_ && Clock::now() - begun > TOO_LONG) {
      std::unique_lock lock(playback_.mutex);
      playback_.let_network_gather(lock, *bytes_, [&] { return playback_.released || is_sought_anew(); });
    }
    if (auto opened = open_output(); !opened) return await_device(opened.error());
    if (auto written = write_piece(); !written) return await_device(written.error());
    return true;
  }

  Result<void> open_output() {
    if (output_) return {};
    auto opened = sound_output::open(FORM.rate, FORM.channels, "Playback");
    if (!opened) return std::unexpected(opened.error());
    output_ = std::move(*opened);
    return {};
  }

  // A film goes on in silence until there is a device.
  bool await_device(const base::Error& error) {
    constexpr auto BETWEEN_TRIES = 1s;
    if (leads_) return give_up("No audio output device: {e}", error);
    output_.reset();
    reader_.reset();  // the film goes on meanwhile
    heard_ = 0;
    std::unique_lock lock(playback_.mutex);
    playback_.sound_goes_on = false;
    playback_.changed.notify_all();
    const auto is_over = [this] { return playback_.released || !is_due(); };
    while (!output_ && !playback_.changed.wait_for(lock, BETWEEN_TRIES, is_over)) {
      lock.unlock();
      (void)open_output();
      lock.lock();
    }
    return true;
  }

  Result<void> read_piece() {
    if (auto opened = go_on(); !opened) return opened;
    if (auto sought = follow_seek(); !sought) return sought;
    if (piece_) return {};
    auto next = reader_->next();
    if (!next) return std::unexpected(next.error());
    piece_ = std::move(*next);
    return {};
  }

  bool is_sought_anew() const { return playback_.seeks != known_seeks_; }

  Result<void> follow_seek() {
    const auto target = playback_.take_seek(seeks_);
    if (!target) return {};
    output_.reset();
    piece_.reset();
    at_end_ = false;
    heard_ = 0;
    auto sought = reader_->seek(std::chrono::duration_cast<std::chrono::microseconds>(*target));
    if (sought || !becomes_whole()) return sought;
    reader_.reset();
    return go_on();
  }

  Result<void> write_piece() {
    std::vector<float>& samples = piece_->samples;
    if (clock_) {
      const Seconds late = clock_->position_at(Clock::now() + output_->delay()) - piece_->time;
      const Alignment alignment = align(late, allowed());
      if (alignment.silence > 0s) {
        constexpr Seconds AT_ONCE = 100ms;
        heard_ = 0;
        return output_->write(std::vector<float>(samples_in(std::min(alignment.silence, AT_ONCE))));
      }
      const size_t skipped = std::min(samples_in(alignment.skip), samples.size());
      samples.erase(samples.begin(), samples.begin() + ptrdiff_t(skipped));
      heard_ = samples.empty() ? 0 : heard_ + 1;
    }
    if (playback_.muted) std::ranges::fill(samples, 0.f);
    auto written = output_->write(samples);
    note_position(piece_->time + Seconds(double(samples.size()) / FORM.channels / FORM.rate) - output_->delay());
    piece_.reset();
    return written;
  }

  // How far sound and pictures may be apart before the sound is corrected. Corrections are audible, except after a
  // break, and a device that wakes up may need a second one.
  Seconds allowed() const {
    constexpr std::chrono::milliseconds EXACT = 5ms, SETTLING = 40ms, UNNOTICED = 150ms;
    constexpr int SETTLED = 40;
    return heard_ == 0 ? EXACT : heard_ < SETTLED ? SETTLING : UNNOTICED;
  }

  void note_position(Seconds heard) {
    const std::lock_guard lock(playback_.mutex);
    playback_.sound_goes_on = true;
    if (!leads_ || playback_.seeks != seeks_) return;
    playback_.position = std::max<Seconds>(heard, 0s);
    if (std::exchange(playback_.loading, false)) playback_.redraw();
  }

  void finish() {
    const auto rest = output_ ? output_->delay() : 0us;
    std::unique_lock lock(playback_.mutex);
    playback_.changed.wait_for(lock, rest,
                               [&] { return !is_due() || playback_.released || playback_.seeks != seeks_; });
    at_end_ = true;
    playback_.sound_goes_on = false;
    if (leads_ && playback_.seeks == seeks_ && !playback_.rests()) {
      playback_.ended = true;
      playback_.position = playback_.duration.value_or(playback_.position);
      playback_.loading = false;
      playback_.redraw();
    }
    playback_.changed.notify_all();
  }

  Playback& playback_;
  const Source& source_;
  const bool leads_;
  std::shared_ptr<media_files::Source> bytes_;
  std::unique_ptr<media_files::SoundReader> reader_;  // none after a long rest
  std::unique_ptr<sound_output::Output> output_;
  std::optional<media_files::SoundPiece> piece_;  // the next to be played
  std::optional<Anchor> clock_;
  uint64_t seeks_ = 0;        // the last one that this thread has followed
  uint64_t known_seeks_ = 0;  // their number when it began with the next piece
  int heard_ = 0;             // pieces since the last break
  bool at_end_ = false;
};

}

Alignment align(Seconds late, Seconds allowed) {
  if (late > allowed) return {.skip = late};
  if (-late > allowed) return {.silence = -late};
  return {};
}

void play_sound(Playback& playback, const Source& source, bool leads) {
  SoundThread(playback, source, leads).run();
}

}
