#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "drawcore/textures.h"
#include "toolkit/fwd.h"

// Plays one video with its sound, or one sound file, from its address. Threads of its own read ahead; for the
// interface thread.
namespace player {

using Seconds = std::chrono::duration<double>;

enum class Kind : uint8_t { Video, SilentVideo, Sound };

struct Status {
  std::optional<Seconds> duration;
  Seconds position{};
  bool playing = false, loading = false;
  const char* error = nullptr;  // to be translated, with the gap "{e}"; null: none
  std::string cause;            // fills the gap
};

class Player {
 public:
  Player(toolkit::Context&, std::string address, Kind, Seconds start = {});  // starts at once
  ~Player();                                                                 // doesn't wait for its threads
  Player(const Player&) = delete;

  const std::string& address() const { return address_; }
  Status status() const;
  const drawcore::OwnedTexture& picture();  // the newest; empty before the first

  void toggle_play();         // at the end, it starts from the beginning
  void seek(float fraction);  // of the duration, once that is known
  void set_muted(bool);

 private:
  std::string address_;
  std::shared_ptr<struct Playback> playback_;
  drawcore::SharedTextures textures_;
  drawcore::OwnedTexture picture_;
};

}
