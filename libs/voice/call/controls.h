#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "voice/video/h264_decoder.h"

// Settings that hold for every call. They are part of the program itself, so that applying preferences doesn't load the
// engine. For any thread.
namespace voice {

constexpr float SILENT_DB = -100;  // nothing was measured

struct AudioSettings {
  std::optional<std::string> input_device, output_device;  // none: the system's default
  float input_gain = 1;                                    // 0 to 1
  float output_gain = 1;                                   // 0 to 2
  float gate_threshold_db = -55;                           // -80 to 0, whole
  bool voice_isolation = false;
  bool echo_cancellation = false;
  bool automatic_gain_control = false;
  bool listen_to_mic = false;
};

enum class TransmitMode : uint8_t { VoiceActivity, KeyUp, KeyHeld };

struct ServerFacts {
  std::string base_address;  // voice endpoints on its host are trusted
  std::optional<std::string> user_agent;
};

class Controls {
 public:
  void apply(AudioSettings);  // limits the values to their ranges
  AudioSettings audio() const;
  uint64_t device_settings_generation() const { return device_settings_generation_; }  // grows when a device id changes

  void set_server(std::string base_address, std::string user_agent);
  ServerFacts server() const;

  std::atomic<TransmitMode> transmit = TransmitMode::VoiceActivity;
  std::atomic<bool> hardware_video = true;

  // Starts a process that decodes somebody's video, since this one has the user's login and microphone.
  std::atomic<std::unique_ptr<video::H264Decoder> (*)(std::stop_token)> open_decoder_process = nullptr;

  // The engine writes these.
  std::atomic<float> input_level_db = SILENT_DB;
  std::atomic<bool> lacks_microphone = false;  // the call couldn't open a microphone, and only listens
  std::atomic<bool> lacks_speaker = false;     // the call has lost the speaker, and the microphone with it

 private:
  mutable std::mutex mutex_;
  AudioSettings audio_;
  ServerFacts server_;
  std::atomic<uint64_t> device_settings_generation_ = 0;
};

Controls& controls();  // those of the program; the engine uses only the ones it was made with

}
