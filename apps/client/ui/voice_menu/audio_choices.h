#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "calls/preferences.h"
#include "ui/widgets/sliders.h"

// What the menus and the settings page both offer about the microphone and the speaker.
namespace ui::voice_menu {

using prefs::Direction;

std::span<const voice::AudioDevice> listed_devices(App&, Direction);  // ask in every frame that shows them
const std::optional<std::string>& chosen_device(const prefs::VoicePrefs&, Direction);  // its id; none: the default
// A Bluetooth headset that plays music can be the default microphone without being listed: its own microphone only
// appears with the call.
std::optional<std::string> default_device_name(App&, Direction);

// "System Default – Headset", "Headset", "Headset (disconnected)".
std::string default_device_label(App&, Direction);
std::string audio_device_label(App&, Direction);

enum class InputProfile : uint8_t { VoiceIsolation, Studio, Custom };
struct ProfileRow {
  InputProfile profile;
  const char *name, *description;
};
inline constexpr ProfileRow INPUT_PROFILES[] = {
    {InputProfile::VoiceIsolation, "Voice Isolation", "Cuts background noise (RNNoise)."},
    {InputProfile::Studio, "Studio", "No processing: your microphone as it is."},
    {InputProfile::Custom, "Custom", "Your own processing switches (Settings → Voice & Video)."},
};
const ProfileRow& input_profile(const prefs::VoicePrefs&);
void set_input_profile(App&, InputProfile);  // and saves

struct AudioSlider {
  const char* label;
  float prefs::VoicePrefs::* value;
  SliderRange range;
};
inline constexpr AudioSlider INPUT_VOLUME{"Input Volume", &prefs::VoicePrefs::input_volume, {}};
inline constexpr AudioSlider OUTPUT_VOLUME{"Output Volume", &prefs::VoicePrefs::output_volume, {.to = 200}};
inline constexpr AudioSlider INPUT_SENSITIVITY{
    "Input Sensitivity", &prefs::VoicePrefs::input_sensitivity, {.from = -70, .to = 0, .unit = " dB", .key_step = 1}};

// Bars that light up to the level; below the gate's threshold they stay dark, since that sound isn't sent.
struct LevelMeter {
  float level_db, threshold_db;
  float loudest_db = 0;  // at the right end; the left is at -70
  float bar = 2;         // as wide as the gaps
};
void paint_level_meter(Painter&, const Rect&, const LevelMeter&);

}
