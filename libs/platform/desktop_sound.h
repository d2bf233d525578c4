#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

// Records what other programs play, each one separately. For one thread.
namespace desktop_sound {

// One sound that a program has open.
struct Player {
  uint32_t id = 0;
  std::optional<int> process;  // none: the sound system itself, for example a loopback
  bool is_playing = false;     // false: it is paused
  std::string route{};         // the source from which it can be recorded
};

// Listens to one player.
class Tap {
 public:
  enum class State { Starting, Running, Failed };

  virtual ~Tap() = default;
  virtual State state() = 0;
  virtual void read(std::deque<float>& onto) = 0;  // appends what has come, in stereo at 48 kHz; never waits
};

class Desktop {
 public:
  virtual ~Desktop() = default;
  virtual Result<std::vector<Player>> players() = 0;                              // may wait
  virtual bool wait_for_change(std::chrono::steady_clock::time_point until) = 0;  // true: a player has come or changed
  virtual std::unique_ptr<Tap> tap(const Player&) = 0;  // for a player that players() has just returned
  virtual int own_process() = 0;
  virtual std::optional<int> parent_of(int process) = 0;  // none: it has ended
};

// The sound system of PulseAudio or PipeWire. Connects when first used, and again after the sound server was restarted.
std::unique_ptr<Desktop> system_desktop();

}
