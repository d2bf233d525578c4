#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/lives.h"
#include "discord/model/snowflake.h"

namespace prefs {

// How loud each person is, in percent by their id.
struct PeopleVolumes {
  std::map<std::string, float> user_volumes, stream_volumes;
  std::vector<uint64_t> local_mutes;
};

// The file voice.json. Change it in app.state<prefs::VoicePrefs>() and call prefs::save_voice (calls/preferences.h).
struct VoicePrefs {
  std::optional<std::string> input_device, input_name;  // none: the system's default
  std::optional<std::string> output_device, output_name;
  float input_volume = 100, output_volume = 100;  // percent
  bool voice_isolation = true;
  bool automatic_gain_control = true, echo_cancellation = true;  // without a custom profile they follow voice_isolation
  bool listen_to_mic = false;
  float input_sensitivity = -55;  // dB
  bool sounds = true;             // the cues of a call

  // As in PeopleVolumes, for the people of one server: other servers may use the same ids for other people.
  std::map<std::string, float> user_volumes, stream_volumes;
  std::vector<uint64_t> local_mutes;
  std::string server;  // the server of these people; empty: an older version didn't save it
  std::map<std::string, PeopleVolumes> elsewhere;
  bool show_non_video = true;

  float soundboard_volume = 100;               // percent
  std::map<std::string, uint32_t> sound_uses;  // by the sound's id

  bool push_to_talk = false;
  uint32_t ptt_key = 0;  // a number of platform/global_keys.h; 0: none
  bool custom_profile = false;

  std::optional<std::string> camera_device, camera_device_name;  // none: the first camera
  bool always_preview_video = false;
  bool video_hardware_acceleration = true;

  static constexpr auto lives = base::Lives::Program;
};

bool is_locally_muted(const VoicePrefs&, discord::model::Snowflake user);
float user_percent(const VoicePrefs&, discord::model::Snowflake user);  // as the slider shows it, muted or not
float stream_percent(const VoicePrefs&, discord::model::Snowflake streamer);

bool turn_to_server(VoicePrefs&, const std::string& server);  // true: it was another server before

VoicePrefs read_voice_prefs(const std::filesystem::path&);  // the defaults, if the file is missing or malformed
void write_voice_prefs(const std::filesystem::path&, const VoicePrefs&);

}
