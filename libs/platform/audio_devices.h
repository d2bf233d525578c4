#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Speakers and microphones for calls: short delays, and callbacks instead of waiting.
namespace audio_devices {

inline constexpr std::string_view ID_PREFIX = "pulse:";  // before the sound server's name for a device

struct Device {
  std::string id, name;  // the id reads "host:device"
  uint32_t rate = 48000, channels = 1;
  bool is_monitor = false;  // records what a speaker plays. It isn't offered to the user, but can be opened
  // The monitor of a Bluetooth headset, which has no microphone while it plays music. Opening the monitor records
  // nothing, but makes the desktop switch the headset to calls, and then its microphone appears.
  bool is_headset = false;
  bool is_chosen = false;  // by the user, in place of the system's default
};

struct List {
  std::vector<Device> speakers, microphones;
  std::string default_speaker, default_microphone;  // ids; empty: none
};

enum class Refusal { Busy, Gone, Denied, Format, Other };

// How long sound is buffered. Short costs some 300 wake-ups a second, long some 40.
enum class Delay : uint8_t { Short, Long };

// These run on the thread of the sound system: no lock, allocation or waiting. The samples have the device's rate, with
// one sample for each channel in turn.
using Fill = std::function<void(std::span<float>)>;
using Heard = std::function<void(std::span<const float>)>;
using Failed = std::function<void(const char* why)>;  // the stream is dead; the text is static

// Runs as soon as it is opened. No callback comes after its destructor.
class Stream {
 public:
  virtual ~Stream() = default;
  virtual void set_delay(Delay) = 0;  // soon changes a microphone's; a speaker keeps its own
};
using Opened = Result<std::unique_ptr<Stream>, Refusal>;

// For any thread; each function may wait.
class Devices {
 public:
  virtual ~Devices() = default;
  virtual List list() = 0;  // cheap unless devices have changed; empty without a sound system
  virtual Opened open_speaker(const Device&, Delay, Fill, Failed) = 0;
  virtual Opened open_microphone(const Device&, Delay, Heard, Failed) = 0;
};

// The devices of PulseAudio or PipeWire. Connects when first used, and again after the sound server was restarted.
std::unique_ptr<Devices> system_devices();

}
