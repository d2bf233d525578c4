/*
 * Turns the voice preferences and the list of audio devices into the names, labels and profile
 * rows that menus show, and paints the level meter. The list may not be there yet; the lookups
 * then give an empty result, and the labels fall back to what the preferences remember.
 */
#include "ui/voice_menu/audio_choices.h"

#include <algorithm>

#include "calls/audio_devices.h"
#include "style/palette.h"

namespace ui::voice_menu {

std::span<const voice::AudioDevice> listed_devices(App& app, Direction direction) {
  const auto& list = voice_call::audio_devices(app);
  if (!list) return {};
  return direction == Direction::Input ? list->inputs : list->outputs;
}

const std::optional<std::string>& chosen_device(const prefs::VoicePrefs& voice, Direction direction) {
  return direction == Direction::Input ? voice.input_device : voice.output_device;
}

std::optional<std::string> default_device_name(App& app, Direction direction) {
  const auto& list = voice_call::audio_devices(app);
  if (!list) return {};
  return direction == Direction::Input ? list->default_input_name : list->default_output_name;
}

std::string default_device_label(App& app, Direction direction) {
  const auto name = default_device_name(app, direction);
  return name ? i18n::translate_format("System Default – {name}", {{"name", *name}})
              : std::string(i18n::translate("System Default"));
}

// Without a chosen id the default's label is used; a listed device gives its current name, and an
// unlisted one the name kept in the preferences. "(disconnected)" is added only when there is a
// list, since before that a missing device proves nothing: a stored "Headset" is then shown
// plainly.
std::string audio_device_label(App& app, Direction direction) {
  const auto& voice = app.state<prefs::VoicePrefs>();
  const auto& id = chosen_device(voice, direction);
  if (!id) return default_device_label(app, direction);
  const auto devices = listed_devices(app, direction);
  if (const auto found = std::ranges::find(devices, *id, &voice::AudioDevice::id); found != devices.end())
    return found->name;
  const auto& name = direction == Direction::Input ? voice.input_name : voice.output_name;
  if (!name) return std::string(i18n::translate("Unknown device"));
  return voice_call::audio_devices(app) ? i18n::translate_format("{name} (disconnected)", {{"name", *name}}) : *name;
}

const ProfileRow& input_profile(const prefs::VoicePrefs& voice) {
  using enum InputProfile;
  // The profile's number is the index, so INPUT_PROFILES must keep the order of the enum. Custom
  // wins over voice_isolation.
  return INPUT_PROFILES[size_t(voice.custom_profile ? Custom : voice.voice_isolation ? VoiceIsolation : Studio)];
}

void set_input_profile(App& app, InputProfile profile) {
  auto& voice = app.state<prefs::VoicePrefs>();
  voice.custom_profile = profile == InputProfile::Custom;
  // Choosing Custom leaves voice_isolation as it was; input_profile looks at custom_profile first.
  if (!voice.custom_profile) voice.voice_isolation = profile == InputProfile::VoiceIsolation;
  prefs::save_voice(app);
}

void paint_level_meter(Painter& painter, const Rect& rect, const LevelMeter& meter) {
  constexpr float QUIETEST_DB = -70;
  constexpr Colour BELOW_GATE{34, 81, 70, 115};
  // The last bar needs no gap after it, hence the added bar: at a width of 206 and bars of 2, 208
  // / 4 gives 52 bars, and the last ends exactly at 206. A very narrow rect still gets one.
  const int bars = std::max(1, int((rect.width() + meter.bar) / (2 * meter.bar)));
  for (int i = 0; i < bars; ++i) {
    // A bar stands for the level at its middle: with 70 bars up to 0 dB, the first stands for
    // -69.5 dB. The level is compared before the threshold, so unlit bars look the same on both
    // sides of the gate.
    const float db = QUIETEST_DB + (float(i) + 0.5f) / float(bars) * (meter.loudest_db - QUIETEST_DB);
    const Colour colour = db > meter.level_db       ? palette::faint(61)
                          : db < meter.threshold_db ? BELOW_GATE
                                                    : palette::GREEN;
    painter.rect(Rect::from_size(rect.min + Vec2{2 * meter.bar * float(i), 0}, {meter.bar, rect.height()}),
                 CornerRadii::same(meter.bar / 2), colour);
  }
}

}
