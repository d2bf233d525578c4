#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

// The short sounds of the interface. They are the service's own files, downloaded once and kept in a folder.
namespace audio {

enum class SoundCue : uint8_t {
  Mute,
  Unmute,
  Deafen,
  Undeafen,
  OwnJoin,  // sounds like UserJoin, and has its name
  Disconnect,
  UserJoin,
  UserLeave,
  UserMoved,
  StreamStarted,
  StreamEnded,
  StreamUserJoined,
  StreamUserLeft,
  CallCalling,
  CallRinging,
  Message,
};

std::string_view cue_name(SoundCue);  // "user_join"
std::optional<SoundCue> cue_for_address(std::string_view);

struct Playing;

// For the interface thread. A volume is 0 to 2; a cue that isn't loaded stays silent.
class SoundPlayer {
 public:
  using Bytes = std::shared_ptr<const std::string>;

  ~SoundPlayer();

  std::vector<std::string> prefetch_cues(std::filesystem::path folder);  // returns the addresses of the missing ones
  void note_absent(std::string address);  // the server has no such file: don't ask for it again
  void load_cue(SoundCue, Bytes);
  void play_cue(SoundCue, float volume);                        // a cue that has just begun isn't started again
  void set_looping_cue(std::optional<SoundCue>, float volume);  // may be called in every frame

 private:
  struct Loaded {
    Bytes file;  // null: it is in the folder, and is read when it is played
    std::shared_ptr<std::atomic<bool>> is_broken = std::make_shared<std::atomic<bool>>(false);  // found out later
    std::shared_ptr<Playing> playing = nullptr;  // the last time that it was started
  };

  std::function<Bytes()> reader_of(std::string_view name, const Loaded&) const;

  std::filesystem::path folder_;  // empty: files aren't kept
  std::map<std::string_view, Loaded> cues_;
  std::set<std::string> absent_;
  std::optional<SoundCue> looping_;
  std::shared_ptr<Playing> loop_;
};

}
