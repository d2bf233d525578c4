#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <span>
#include <thread>
#include <vector>

#include "platform/audio_devices.h"

namespace voice::testing {

// A sound: its sample at a time, in seconds since the devices were made.
using Signal = std::function<float(double seconds)>;
Signal tone(float hertz, float amplitude = 0.3f);

// The amplitude of one pitch in sound of 48 kHz: about 0.3 for tone(hertz), next to 0 for any other.
float strength_of(float hertz, std::span<const float> sound);

// Devices for tests: at first "fake:speaker" and "fake:microphone", mono at 48 kHz. For any thread.
class FakeDevices : public audio_devices::Devices {
 public:
  enum class Clock { Real, Made };  // Real: a thread of their own calls advance

  explicit FakeDevices(Clock = Clock::Real);
  ~FakeDevices() override;

  void advance(std::chrono::milliseconds);  // the open devices record and play for this long

  void say(Signal);                 // into every microphone; empty: silence
  std::vector<float> take_heard();  // since the last call: all speakers together, silence too, at 48 kHz

  void set_list(audio_devices::List);                                  // streams of devices that are gone fail
  void refuse(std::string id, std::optional<audio_devices::Refusal>);  // at the next openings
  void freeze(const std::string& id);                                  // its open streams stop calling back
  std::vector<std::string> open_ids();                                 // sorted
  std::vector<std::string> hurried_ids();                              // those with a short delay

  audio_devices::List list() override;
  audio_devices::Opened open_speaker(const audio_devices::Device&, audio_devices::Delay, audio_devices::Fill,
                                     audio_devices::Failed) override;
  audio_devices::Opened open_microphone(const audio_devices::Device&, audio_devices::Delay, audio_devices::Heard,
                                        audio_devices::Failed) override;

 private:
  struct Room;
  struct Stream;
  audio_devices::Opened open(std::unique_ptr<Stream>);
  std::vector<std::string> ids_of(const std::function<bool(const Stream&)>&);

  std::shared_ptr<Room> room_;  // streams may outlive the devices
  std::jthread clock_;
};

}
