#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "voice/call/controls.h"
#include "voice/call/engine.h"
#include "voice/testing/fake_devices.h"
#include "voice/testing/fake_sources.h"
#include "voice/testing/voice_server.h"

// Whole engines in one process, on the real clock, in the rooms of a test voice server.
namespace voice::testing {

// Waits until it is true. The limit is only for real faults: a busy machine just takes longer.
bool eventually(const std::function<bool()>&, std::chrono::seconds limit = std::chrono::seconds(60));

// The events of one connection. Copies share them.
class Events {
 public:
  void operator()(VoiceEvent) const;  // as its Report

  template <class Event> std::vector<Event> all() const {
    const std::lock_guard lock(log_->mutex);
    std::vector<Event> found;
    for (const VoiceEvent& event : log_->events)
      if (const auto* wanted = std::get_if<Event>(&event)) found.push_back(*wanted);
    return found;
  }

  bool connects() const;    // waits for that, or for the end
  std::string end() const;  // waits for it: the reason, or "stopped"
  bool has_ended() const { return !all<Ended>().empty(); }

 private:
  struct Log {
    std::mutex mutex;
    std::vector<VoiceEvent> events;
  };
  std::shared_ptr<Log> log_ = std::make_shared<Log>();
};

// Somebody at a machine of their own, who hums a tone all the time. Their other programs play another.
class Member {
 public:
  static constexpr uint64_t SERVER = 100, CHANNEL = 200;

  Member(VoiceServer&, UserId, FakeSources::Setup = {});  // users count from 1; the eighth hums like the first

  float voice() const;  // in hertz; no tone is an overtone of another
  float desktop_tone() const;

  void join(uint64_t server = SERVER);  // if called again: moves to that server
  void leave() { call.reset(); }
  Login login(uint64_t server, uint64_t group);

  void show_camera();
  std::shared_ptr<OwnStream> go_live(uint64_t stream_server, Report, std::string source_id = "display:1");
  std::shared_ptr<WatchedStream> watch(uint64_t stream_server, Report);

  // These wait, and judge only what comes from now on.
  bool hears(const std::vector<float>& tones);
  bool stops_hearing(float tone);  // for half a second
  bool sees(UserId);
  static bool sees_moving(const std::function<std::optional<Picture>()>&);  // five numbers, each higher

  float loudest_ever(float tone);  // of all that was played to them

  const UserId user;
  Controls controls;
  FakeDevices devices;
  FakeSources sources;
  const std::unique_ptr<Engine> engine;
  std::unique_ptr<VoiceCall> call;
  Events events;  // of the newest connection

 private:
  size_t listen();  // returns how many windows there are
  float strength_in(size_t window, float tone) const;

  VoiceServer& server_;
  std::vector<float> heard_;
  int logins_ = 0;
};

}
