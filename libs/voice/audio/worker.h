#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "voice/audio/block_pass.h"
#include "voice/audio/devices.h"
#include "voice/session/track.h"

namespace voice::audio {

// Owns the speaker and the microphone of one connection, or of a microphone test, and keeps sound going while devices
// fail, come and go. Without a microphone the user still listens.
class Worker {
 public:
  // Called on the worker's thread, as its last act, when no speaker could ever be opened.
  using GiveUp = std::function<void(std::string why)>;

  Worker(Controls&, audio_devices::Devices&, Use, GiveUp = {});

  void run();  // the body of its thread; returns after stop()

  // What run() repeats, for tests on a made clock. Returns how long to rest. None: it has ended.
  std::optional<std::chrono::milliseconds> pass(Time now);

  // For any thread.
  void set_active(bool);  // the first time opens the devices, which then stay open
  void set_alone(bool);
  void set_muted(bool microphone, bool speaker);
  bool play(const Block&);             // false: too much waits already
  void keep_alive() { ++keepalive_; }  // a microphone test ends after 2 s without this
  void stop();

  Controls& controls;
  Shared shared;

 private:
  using Rest = std::chrono::milliseconds;

  bool is_forgotten(Time now);
  void follow_settings(Time now);
  void follow_system(Time now);
  void follow_company(Time now);
  Rest back_off(Time now, Rest);
  Rest give_up_speaker(Time now);
  Result<void> open_devices(Time now);
  Result<void> try_speaker(Time now);
  Rest wait_for_speaker(Time now, const std::string& why);
  void watch_microphone(Time now);
  Result<void> try_microphone(Time now);
  void note_microphone(bool is_there);
  void close_devices();

  audio_devices::Devices& devices_;
  const Use use_;
  GiveUp give_up_;
  BlockPass block_pass_;

  uint64_t settings_seen_ = 0;
  DeviceWish speaker_wish_, microphone_wish_;
  std::unique_ptr<Speaker> speaker_;
  std::unique_ptr<Microphone> microphone_;  // never without a speaker

  Delay speaker_delay_ = Delay::Short, microphone_delay_ = Delay::Short;
  Time needed_at_;  // when the sound last had to come quickly

  int attempts_ = 0;  // failures of the speaker in a row
  std::optional<Time> opened_at_;
  Time backs_off_until_, next_system_check_, microphone_retry_at_, microphone_heard_at_;
  uint64_t microphone_callbacks_ = 0;
  std::string speaker_error_, microphone_error_;  // as last logged

  std::atomic<uint64_t> keepalive_ = 1;
  uint64_t keepalive_seen_ = 0;
  Time kept_alive_at_;
};

// Switches on a worker that was made for Use::MicTest. Dropping the handle stops it.
std::unique_ptr<MicTest> start_mic_test(std::shared_ptr<Worker>);

}
