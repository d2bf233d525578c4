/*
 * Holds the interface's side of a player and the state that it shares with its threads. Player's
 * constructor finds the bytes to play and starts a thread for the pictures, for the sound or for
 * both. Play, pause and jump change Playback under its lock and notify `changed`, from where the
 * threads pick them up. The threads own that state together with the player and may outlive it:
 * its destructor sets `released` and doesn't wait for them.
 */
#include "media/player/player.h"

#include <algorithm>
#include <thread>
#include <utility>

#include <pthread.h>

#include "media/address_forms.h"
#include "media/player/playback.h"

namespace player {
namespace {

class InMemory : public media_files::Source {
 public:
  explicit InMemory(std::shared_ptr<const std::string> bytes) : bytes_(std::move(bytes)) {}
  Result<size_t> read(uint64_t place, std::span<char> into) override {
    // std::string::copy throws for a place past the end. Clamped to the size, it copies 0 bytes,
    // as NetworkSource::read also returns at the end.
    return bytes_->copy(into.data(), into.size(), std::min<size_t>(place, bytes_->size()));
  }
  std::optional<uint64_t> size() override { return bytes_->size(); }

 private:
  const std::shared_ptr<const std::string> bytes_;
};

// Nobody waits for the thread to end: it may hang in the network for a while after the player is gone.
void start_thread(const char* name, std::function<void()> run) {
  std::thread thread(std::move(run));
  pthread_setname_np(thread.native_handle(), name);
  thread.detach();
}

// Other people's files only come from https addresses and from the configured server, never from this machine's disk.
std::optional<Source> find_source(toolkit::Context& ctx, const std::string& address) {
  if (net_images::is_network_address(address)) return Source{.film = std::make_shared<const NetworkFilm>(address)};
  if (!address.starts_with("bytes://")) return {};
  const toolkit::BytesLoad load = ctx.load_bytes(address);
  const auto* bytes = std::get_if<toolkit::Bytes>(&load);
  return bytes ? std::optional(Source{.bytes = bytes->data}) : std::nullopt;
}

// In the order of Kind.
constexpr const char* NOT_LOADED[] = {"Couldn't load the video: {e}", "Couldn't download the video: {e}",
                                      "Can't play this file: {e}"};

}

std::shared_ptr<media_files::Source> Source::open(GivenUp given_up) const {
  return film ? film->open(std::move(given_up)) : std::make_shared<InMemory>(bytes);
}

bool Playback::is_loading(Instant now) const {
  constexpr std::chrono::milliseconds UNNOTICED{500};
  // A short wait for a picture shouldn't show: after 0.3 s this is still false, after 0.7 s it is
  // true, unless the playback rests.
  return loading || (!rests() && waits_since && now - *waits_since > UNNOTICED);
}

// Called with the lock held, or before the threads start. The new number in `seeks` is what
// interrupts them. The position is set right away, as a reader opened anew starts there. With the
// clock gone, the first picture at the new place can set another.
void Playback::seek(Seconds to) {
  sought = position = to;
  ++seeks;
  ended = false;
  clock.reset();
}

void Playback::fail(const char* what, const std::string& why) {
  const std::lock_guard lock(mutex);
  error = what;
  cause = why;
  loading = false;
  clock.reset();
  changed.notify_all();
  redraw();
}

void Playback::note_wait(std::optional<Instant> since) {
  const std::lock_guard lock(mutex);
  waits_since = since;
}

void Playback::let_network_gather(std::unique_lock<std::mutex>& lock, media_files::Source& file,
                                  const std::function<bool()>& is_interrupted) {
  constexpr Seconds RESERVE{5};
  clock.reset();
  loading = true;
  redraw();
  const auto is_over = [&] { return is_interrupted() || rests(); };
  // With a duration of 50 s this is 5 / 50, a tenth of the file. An unknown duration gives 0. The
  // loop looks again every 100 ms, because `changed` isn't notified when bytes arrive.
  const double share = duration ? RESERVE / *duration : 0;
  while (!is_over() && !file.has_ahead(share)) changed.wait_for(lock, std::chrono::milliseconds(100), is_over);
  if (rests()) loading = false;
}

std::chrono::microseconds Playback::place() {
  const std::lock_guard lock(mutex);
  return std::chrono::duration_cast<std::chrono::microseconds>(position);
}

std::optional<Seconds> Playback::take_seek(uint64_t& followed) {
  const std::lock_guard lock(mutex);
  if (followed == seeks) return std::nullopt;
  // Several jumps count as one: if `seeks` went from 4 to 6, the last target alone is followed.
  followed = seeks;
  return sought;
}

Player::Player(toolkit::Context& ctx, std::string address, Kind kind, Seconds start)
    : address_(std::move(address)),
      playback_(std::make_shared<Playback>(ctx, NOT_LOADED[size_t(kind)])),
      textures_(ctx.textures()) {
  const auto source = find_source(ctx, address_);
  if (!source) {
    playback_->fail(playback_->not_loaded, "unknown address");
    return;
  }
  // Before the threads start, so that they begin at this place and no lock is needed.
  if (start > Seconds()) playback_->seek(start);
  if (kind != Kind::Sound)
    start_thread("talverno-video", [playback = playback_, source = *source] { show_pictures(*playback, source); });
  if (kind == Kind::SilentVideo) return;
  start_thread("talverno-sound", [playback = playback_, source = *source, leads = kind == Kind::Sound] {
    play_sound(*playback, source, leads);
  });
}

Player::~Player() {
  const std::lock_guard lock(playback_->mutex);
  playback_->released = true;
  // Under the lock, so that no thread is in `redraw` while the context goes.
  playback_->ctx.reset();
  playback_->changed.notify_all();
}

Status Player::status() const {
  const std::lock_guard lock(playback_->mutex);
  const Playback& now = *playback_;
  return {.duration = now.duration,
          .position = now.position,
          .playing = !now.paused && !now.ended && !now.error,
          .loading = now.is_loading(std::chrono::steady_clock::now()),
          .error = now.error,
          .cause = now.cause};
}

const drawcore::OwnedTexture& Player::picture() {
  std::shared_ptr<const drawcore::RgbaImage> newest;
  {
    const std::lock_guard lock(playback_->mutex);
    // The emptied place tells PictureThread::show that the last picture was taken. The lock is
    // released before the upload, so that the thread isn't held up by it.
    newest = std::exchange(playback_->picture, nullptr);
  }
  if (!newest) return picture_;
  const std::lock_guard lock(textures_->mutex);
  if (picture_)
    textures_->registry.upload(picture_.key(), {std::move(newest), {}, {}});
  else
    picture_ = {textures_->registry.allocate("talverno-video", std::move(newest), {}), textures_};
  return picture_;
}

void Player::toggle_play() {
  const std::lock_guard lock(playback_->mutex);
  if (playback_->ended) {
    playback_->seek({});
    playback_->paused = false;
  } else {
    playback_->paused = !playback_->paused;
    // Also when going on: the next picture sets a new clock, so that the length of the pause
    // doesn't count as time played.
    playback_->clock.reset();
  }
  playback_->changed.notify_all();
}

void Player::seek(float fraction) {
  const std::lock_guard lock(playback_->mutex);
  if (!playback_->duration) return;
  playback_->seek(*playback_->duration * std::clamp(fraction, 0.f, 1.f));
  playback_->changed.notify_all();
}

void Player::set_muted(bool muted) {
  playback_->muted = muted;
}

}
