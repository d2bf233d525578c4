/*
 * Builds the menu rows for the microphone and the speaker from the current preferences: devices
 * and profiles to choose from, sliders, the level meter and a few switches. The rows hold the
 * state as it was when they were built, and their actions write to the preferences when they run,
 * so the menu has to be built anew to show a change.
 */
#include "ui/voice_menu/audio_items.h"

#include "app/wishes/settings.h"
#include "calls/audio_devices.h"
#include "calls/voice_call.h"
#include "local/prefs/notifications.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/movement.h"
#include "ui/voice_menu/audio_choices.h"
#include "ui/widgets/icons.h"
#include "voice/call/controls.h"

namespace ui::voice_menu {
namespace {

MenuItem device_item(App& app, Direction direction) {
  const auto& chosen = chosen_device(app.state<prefs::VoicePrefs>(), direction);
  const auto choice = [&](Caption label, std::optional<voice::AudioDevice> device) {
    // The action holds its own copy of the device, because the listed devices are only good for
    // the frame that asked for them, and the action may run later.
    return MenuItem{.label = std::move(label),
                    .action = [=](App& app) { prefs::set_device(app, direction, device); },
                    .mark = menu::Mark::Radio,
                    .on = device ? chosen == device->id : !chosen};
  };
  MenuItem item{.label = direction == Direction::Input ? Caption("Input Device") : Caption("Output Device"),
                .description = chosen ? Caption(audio_device_label(app, direction)) : Caption("Default"),
                .children = {choice("Default", {})}};
  // If the chosen device isn't in the list, no radio row is marked, and only the description above
  // still names it.
  for (const voice::AudioDevice& device : listed_devices(app, direction))
    item.children.push_back(choice(device.name, device));
  if (!voice_call::audio_devices(app)) item.children.push_back({.label = "Looking for devices…", .enabled = false});
  return item;
}

MenuItem profile_item(App& app) {
  const ProfileRow& current = input_profile(app.state<prefs::VoicePrefs>());
  MenuItem item{.label = "Input Profile", .description = current.name};
  // The actions may keep a reference to the row, as INPUT_PROFILES lives as long as the program
  // does.
  for (const ProfileRow& row : INPUT_PROFILES)
    item.children.push_back({.label = row.name,
                             .action = [&row](App& app) { set_input_profile(app, row.profile); },
                             .mark = menu::Mark::Radio,
                             .on = row.profile == current.profile,
                             .tooltip = row.description});
  return item;
}

// The slider is captured by reference and used after this returns, so pass one that outlives the
// menu, such as the constants in audio_choices.h. Each change is applied at once; slider_item
// saves on release.
MenuItem audio_slider_item(App& app, const AudioSlider& slider) {
  return slider_item(app, slider.label, app.state<prefs::VoicePrefs>().*slider.value, slider.range,
                     [&slider](App& app, float value) {
                       app.state<prefs::VoicePrefs>().*slider.value = value;
                       prefs::apply_voice(app);
                     });
}

void draw_input_level(App& app, Ui& ui) {
  constexpr double METER_SECONDS = 0.05;
  const auto& self = app.state<prefs::SelfVoice>();
  // While muted or deafened the meter shows silence, whatever level the microphone has.
  const float level = self.self_mute || self.self_deaf ? voice::SILENT_DB : voice::controls().input_level_db.load();
  const Rect row = ui.allocate({ui.available_width(), 58}).rect;
  ui.painter().text(row.min + Vec2{8, 17}, LEFT_CENTER, i18n::translate("Input Level"), fonts::medium(14),
                    palette::current().header_primary);
  // In the row of 58 the text is centred at 17, and the meter runs from 34 to 50.
  paint_level_meter(ui.painter(), {row.min + Vec2{8, 34}, row.max - Vec2{8, 8}},
                    {level, app.state<prefs::VoicePrefs>().input_sensitivity});
  // The level changes without any input, so the row asks for its own next frame, about 20 a
  // second. It stops asking when is_left_alone holds, or the menu would keep redrawing for nobody.
  if (!is_left_alone(ui.ctx())) ui.ctx().request_redraw_after(METER_SECONDS);
}

}

// Deafen appears only when both directions are shown. The groups are filled separately so that
// they come out as choices, sliders and the rest, even though the code goes through one direction
// after the other; with neither, only the settings row is left.
std::vector<MenuItem> audio_items(App& app, Directions shown) {
  std::vector<MenuItem> choices, sliders, rest;
  if (shown.input && shown.output) rest.push_back(deafen_item(app));
  if (shown.input) {
    choices = {device_item(app, Direction::Input), profile_item(app)};
    sliders.push_back(audio_slider_item(app, INPUT_VOLUME));
    // The level is offered only in a call.
    if (voice_call::is_connected(app)) sliders.push_back({.draw = [&app](Ui& ui) { draw_input_level(app, ui); }});
    sliders.push_back(audio_slider_item(app, INPUT_SENSITIVITY));
    rest.push_back(preference_item(app, "Listen to Microphone", &prefs::VoicePrefs::listen_to_mic,
                                   "Hear your own microphone while you're in a call."));
  }
  if (shown.output) {
    choices.push_back(device_item(app, Direction::Output));
    sliders.push_back(audio_slider_item(app, OUTPUT_VOLUME));
  }
  rest.push_back(settings_item("Voice Settings"));
  return menu::grouped<app::Action>({std::move(choices), std::move(sliders), std::move(rest)});
}

MenuItem preference_item(App& app, const char* label, bool prefs::VoicePrefs::* preference, Caption tooltip) {
  const bool on = app.state<prefs::VoicePrefs>().*preference;
  const auto flip = [=](App& app) {
    // Stores the opposite of the value the row showed instead of flipping the current one, so
    // running the same action twice changes nothing more.
    app.state<prefs::VoicePrefs>().*preference = !on;
    prefs::save_voice(app);
  };
  return check_item(app, {.label = label, .on = on, .flip = flip, .tooltip = std::move(tooltip)});
}

MenuItem settings_item(const char* label) {
  return {.label = label, .action = wishes::OpenUserSettings{"VOICE"}, .icon = icons::SETTINGS};
}

}
