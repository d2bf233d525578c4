#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "drawcore/textures.h"
#include "media/player/network_film.h"
#include "media/player/player.h"
#include "media_files/source.h"
#include "toolkit/context.h"

// The state that the interface and a player's threads share. Private to this folder.
namespace player {

using Instant = std::chrono::steady_clock::time_point;

// What is played. Each thread opens its own reader.
struct Source {
  std::shared_ptr<const std::string> bytes;  // a file in memory
  std::shared_ptr<const NetworkFilm> film;   // or one from the network

  std::shared_ptr<media_files::Source> open(GivenUp) const;
};

// The position of the playback at one instant. The position at any later instant follows from it.
struct Anchor {
  Instant at;
  Seconds position{};

  Seconds position_at(Instant instant) const { return position + (instant - at); }
  Instant due(Seconds position_then) const {
    return at + std::chrono::duration_cast<Instant::duration>(position_then - position);
  }
};

struct Playback {
  Playback(const toolkit::Context& ctx, const char* not_loaded) : not_loaded(not_loaded), ctx(ctx) {}

  const char* const not_loaded;  // the error if nothing could be loaded from the address

  std::mutex mutex;
  std::condition_variable changed;
  std::atomic<bool> released = false;  // set under the lock too

  // What the user wants
  bool paused = false;
  std::atomic<bool> muted = false;
  Seconds sought{};
  std::atomic<uint64_t> seeks = 0;  // changes under the lock

  // How far the playback is
  std::optional<Seconds> duration;
  Seconds position{};
  std::optional<Anchor> clock;  // of a video, while it plays
  bool loading = true, ended = false;
  std::optional<Instant> waits_since;  // for the next part of the file
  bool sound_goes_on = false;          // the sound hasn't ended
  const char* error = nullptr;
  std::string cause;
  std::shared_ptr<const drawcore::RgbaImage> picture;  // not yet taken

  bool rests() const { return paused || ended; }
  bool is_loading(Instant now) const;  // nothing is loaded yet, or the network has fallen behind
  void seek(Seconds);

  // False: it was a long wait, for which the caller should give up its decoder's memory. Called with the lock held.
  template <class Wanted> bool wait_a_while(std::unique_lock<std::mutex>& lock, Wanted wanted) {
    constexpr std::chrono::seconds LONG{10};
    return changed.wait_for(lock, LONG, wanted);
  }

  std::optional<toolkit::Context> ctx;  // none once the player is gone: a thread may outlive the interface

  // Called with the lock held.
  void redraw() const {
    if (ctx) ctx->request_redraw();
  }
  void fail(const char* what, const std::string& why);  // without the lock

  void note_wait(std::optional<Instant> since);  // without the lock

  // Pauses the playback until the network is some seconds ahead. Otherwise it would stop again for each picture.
  void let_network_gather(std::unique_lock<std::mutex>&, media_files::Source&,
                          const std::function<bool()>& is_interrupted);

  std::chrono::microseconds place();  // the position. Called without the lock.

  // Where the user has jumped to since the jump numbered `followed`, which is updated. None: nowhere. Called without
  // the lock.
  std::optional<Seconds> take_seek(uint64_t& followed);
};

void show_pictures(Playback&, const Source&);

// `leads`: the sound sets the time, since there are no pictures that it has to follow.
void play_sound(Playback&, const Source&, bool leads);

// How to play a piece of sound that is `late` compared with the pictures: skip part of its start, or put silence before
// it. A difference within `allowed` changes nothing.
struct Alignment {
  Seconds skip{}, silence{};
};
Alignment align(Seconds late, Seconds allowed);

}
