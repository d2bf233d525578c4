#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// Speakers and microphones for calls: short delays, and callbacks in place of waiting.
namespace audio_devices {

inline constexpr std::string_view ID_PREFIX = "pulse:";  // before the sound server's name for a device

struct Device {
  std::string id, name;  // the id reads "host:device"
  uint32_t rate = 48000, channels = 1;
  bool is_monitor = false;  // hears what a speaker plays: not offered to the user, but opened when asked for
  // Of a Bluetooth headset. While that plays music it has only a monitor. Whoever opens it hears nothing, and has the
  // desktop switch the headset to calls, which brings its microphone.
  bool is_headset = false;
  bool is_chosen = false;  // by the user, in place of the system's default
};

struct List {
  std::vector<Device> speakers, microphones;
  std::string default_speaker, default_microphone;  // ids; empty: none
};

enum class Refusal { Busy, Gone, Denied, Format, Other };

// Of sound on its way. Short costs some 300 wake-ups a second, long some 40.
enum class Delay : uint8_t { Short, Long };

// These run on the thread of the sound system: no lock, allocation or waiting. The samples have the device's rate, and
// its channels take turns.
using Fill = std::function<void(std::span<float>)>;
using Heard = std::function<void(std::span<const float>)>;
using Failed = std::function<void(const char* why)>;  // the stream is dead; the text is static

// Runs from its opening. After its destructor no callback comes.
class Stream {
 public:
  virtual ~Stream() = default;
  virtual void set_delay(Delay) = 0;  // of a microphone, soon. A speaker keeps what it was opened with
};
using Opened = Result<std::unique_ptr<Stream>, Refusal>;

// For any thread; each function may wait.
class Devices {
 public:
  virtual ~Devices() = default;
  virtual List list() = 0;  // cheap while nothing is plugged in or out; empty without a sound system
  virtual Opened open_speaker(const Device&, Delay, Fill, Failed) = 0;
  virtual Opened open_microphone(const Device&, Delay, Heard, Failed) = 0;
};

// Those of PulseAudio or PipeWire. Connects when first used, and again after the sound server was restarted.
std::unique_ptr<Devices> system_devices();

}
