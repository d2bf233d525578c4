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

// What the interface and the threads of a player share. Private to this folder.
namespace player {

using Instant = std::chrono::steady_clock::time_point;

// What is played. Each thread reads in it for itself.
struct Source {
  std::shared_ptr<const std::string> bytes;  // what lies in memory
  std::shared_ptr<const NetworkFilm> film;   // else what is on its way

  std::shared_ptr<media_files::Source> open(GivenUp) const;
};

// Where the playback stood at one instant. From that follows where it stands at any later one.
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

  const char* const not_loaded;  // the error when nothing comes from its address

  std::mutex mutex;
  std::condition_variable changed;
  std::atomic<bool> released = false;  // set under the lock too

  // What the user wants
  bool paused = false;
  std::atomic<bool> muted = false;
  Seconds sought{};
  std::atomic<uint64_t> seeks = 0;  // changes under the lock

  // How far it is
  std::optional<Seconds> duration;
  Seconds position{};
  std::optional<Anchor> clock;  // of a video, while pictures follow each other
  bool loading = true, ended = false;
  std::optional<Instant> waits_since;  // for what follows in the file
  bool sound_goes_on = false;          // there is more of it
  const char* error = nullptr;
  std::string cause;
  std::shared_ptr<const drawcore::RgbaImage> picture;  // not yet taken

  bool rests() const { return paused || ended; }
  bool is_loading(Instant now) const;  // nothing is there yet, or the network has fallen behind
  void seek(Seconds);

  // False after a long rest, for which nobody should hold a decoder's memory. Called with the lock held.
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

  // What plays waits until the network is some seconds ahead. Else each picture would wait for itself.
  void let_network_gather(std::unique_lock<std::mutex>&, media_files::Source&,
                          const std::function<bool()>& is_interrupted);

  std::chrono::microseconds place();  // where it stands. Without the lock.

  // Where the user has sought since the seek `followed`, which then counts as followed. Without the lock.
  std::optional<Seconds> take_seek(uint64_t& followed);
};

void show_pictures(Playback&, const Source&);

// `leads`: the sound keeps the time itself, since there are no pictures that it has to follow.
void play_sound(Playback&, const Source&, bool leads);

// How a piece of sound is played that lies so much behind the pictures: what of its start is left out, or how long
// silence comes before it.
struct Alignment {
  Seconds skip{}, silence{};
};
Alignment align(Seconds late, Seconds allowed);

}
