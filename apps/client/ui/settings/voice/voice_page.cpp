/*
 * Builds the Voice & Video page from a table of sections, each with a function that draws it every
 * frame. Most rows edit VoicePrefs in place and then hand saving or applying to app.later;
 * devices, input profiles and single chimes are edited as copies and set by a task. The chimes
 * switched off are kept apart, in the notification preferences, which have a save of their own.
 * What runs only while the page is shown, such as tests and the recording of a shortcut, is ended
 * by leave.
 */
#include <algorithm>

#include "app/desktop/open_address.h"
#include "app/sounds.h"
#include "calls/audio_devices.h"
#include "calls/camera.h"
#include "local/data_folders.h"
#include "local/prefs/experiments.h"
#include "local/prefs/notifications.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/settings/pages.h"
#include "ui/settings/rows.h"
#include "ui/settings/voice/camera_section.h"
#include "ui/settings/voice/microphone_row.h"
#include "ui/settings/voice/shortcut_row.h"
#include "ui/voice_menu/audio_choices.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/check_boxes.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "voice/call/engine.h"

namespace ui::settings {
namespace {

using app::SoundCue, prefs::Direction, prefs::VoicePrefs, voice_menu::InputProfile;

struct CueRow {
  SoundCue cue;
  const char* label;
  bool has_preview = true;  // ringing would take too long
};
// Tasks given to app.later hold references to these rows, which works because the table lives as
// long as the program.
constexpr CueRow CUES[] = {
    {SoundCue::Mute, "Mute My Microphone"},
    {SoundCue::Unmute, "Unmute My Microphone"},
    {SoundCue::Deafen, "Deafen"},
    {SoundCue::Undeafen, "Undeafen"},
    {SoundCue::Disconnect, "Voice Disconnected"},
    {SoundCue::UserJoin, "User Join"},
    {SoundCue::UserLeave, "User Leave"},
    {SoundCue::UserMoved, "User Moved"},
    {SoundCue::StreamStarted, "Stream Started"},
    {SoundCue::StreamEnded, "Stream Stopped"},
    {SoundCue::StreamUserJoined, "Viewer Join"},
    {SoundCue::StreamUserLeft, "Viewer Leave"},
    {SoundCue::CallCalling, "Outgoing Ring", false},
    {SoundCue::CallRinging, "Incoming Ring", false},
};

// Kept between frames by the settings frame; leave puts it back, so a half-made reset doesn't wait
// for the next visit.
struct VoicePage {
  bool is_reset_armed = false;  // by the first of two clicks
};

// The member pointer picks the switch to edit. toggle_row changes the preference itself, so only
// saving is left to do.
void voice_row(App& app, Ui& ui, const Caption& title, bool VoicePrefs::* on, const Caption& description = {}) {
  if (toggle_row(ui, title, app.state<VoicePrefs>().*on, description)) app.later(prefs::save_voice);
}

void draw_title(Ui& ui, const Caption& title) {
  label(ui, title, fonts::medium(15), palette::current().header_primary);
  ui.space(4);
}

void draw_slider(App& app, Ui& ui, const voice_menu::AudioSlider& slider) {
  draw_title(ui, slider.label);
  const Rect track = ui.allocate({ui.available_width(), 24}).rect.grown(-4, 0);
  const Slid slid = slider_at(ui, track, Id::of("voice_page", slider.label), slider.label,
                              app.state<VoicePrefs>().*slider.value, slider.range);
  // During a drag the value is only applied, so that it takes effect at once; letting go saves it.
  // Thus a drag doesn't save at each step.
  if (slid) app.later(slid.released ? prefs::save_voice : prefs::apply_voice);
  ui.space(16);
}

// Draws one direction's device box with its title and a note. The box works on a copy of the
// chosen id, and the preferences change only in the task.
void draw_device(App& app, Ui& ui, const char* title, Direction direction) {
  using DeviceId = std::optional<std::string>;
  const auto devices = voice_menu::listed_devices(app, direction);
  // The first choice has no id and stands for the default device.
  std::vector<Choice<DeviceId>> choices{{std::nullopt, voice_menu::default_device_label(app, direction)}};
  for (const voice::AudioDevice& device : devices) choices.push_back({device.id, device.name});

  draw_title(ui, title);
  // The title is a label apart from the box, so the box has to be given its name here.
  name_next(ui, i18n::translate(title));
  DeviceId id = voice_menu::chosen_device(app.state<VoicePrefs>(), direction);
  // A chosen device that is no longer listed matches no choice; the placeholder then names it, and
  // the choice is kept.
  const SelectLook look{.width = ui.available_width(), .placeholder = voice_menu::audio_device_label(app, direction)};
  if (select_box<DeviceId>(ui, Id::of("audio_device", direction), id, choices, look)) {
    // The default has no id, so it matches no device and ends up as nullopt. A listed device is
    // copied whole, since the task outlives this function's list.
    const auto chosen = std::ranges::find(devices, id, &voice::AudioDevice::id);
    const auto device = chosen == devices.end() ? std::nullopt : std::optional(*chosen);
    app.later([=](App& app) { prefs::set_device(app, direction, device); });
  }
  ui.space(6);
  // While the list is null the search is still on, so nothing is said to be missing. An empty list
  // counts as "not found" only if no default device has a name either.
  if (!voice_call::audio_devices(app))
    note(ui, "Looking for devices…");
  else if (devices.empty() && !voice_menu::default_device_name(app, direction))
    note(ui, direction == Direction::Input ? "No microphone was found." : "No speaker was found.");
  ui.space(10);
}

void draw_voice(App& app, Ui& ui) {
  draw_device(app, ui, "Microphone", Direction::Input);
  draw_slider(app, ui, voice_menu::INPUT_VOLUME);
  draw_device(app, ui, "Speaker", Direction::Output);
  draw_slider(app, ui, voice_menu::OUTPUT_VOLUME);
  mic_test_row(app, ui);
  ui.space(16);
  draw_slider(app, ui, voice_menu::INPUT_SENSITIVITY);
}

void draw_profile(App& app, Ui& ui) {
  const voice_menu::ProfileRow& current = voice_menu::input_profile(app.state<VoicePrefs>());
  std::vector<Choice<InputProfile>> choices;
  for (const voice_menu::ProfileRow& row : voice_menu::INPUT_PROFILES) choices.push_back({row.profile, row.name});
  // The rows change a copy, and set_input_profile carries it into the preferences later. Until
  // then the rest of this frame goes on drawing the current profile.
  if (InputProfile profile = current.profile; radio_rows<InputProfile>(ui, profile, choices))
    app.later([profile](App& app) { voice_menu::set_input_profile(app, profile); });
  ui.space(8);
  // Only the custom profile has switches of its own; each other one shows its description and
  // stops here.
  if (current.profile != InputProfile::Custom) return note(ui, current.description);
  ui.space(8);
  voice_row(app, ui, "Noise suppression", &VoicePrefs::voice_isolation, "Cuts background noise (RNNoise).");
  voice_row(app, ui, "Echo cancellation", &VoicePrefs::echo_cancellation);
  voice_row(app, ui, "Automatic gain control", &VoicePrefs::automatic_gain_control);
}

// The shortcut row stays even with push to talk off, so a key can be recorded before the mode is
// switched on.
void draw_push_to_talk(App& app, Ui& ui) {
  voice_row(app, ui, "Push to talk", &VoicePrefs::push_to_talk,
            "Others hear you only while you hold the shortcut. Without one, your voice opens the microphone.");
  shortcut_row(app, ui);
  // On desktops where programs can't see each other's windows, they don't get each other's keys either.
  if (voice::desktop_picks_source())
    note(ui, "While another program has the keyboard, this desktop may keep the shortcut from TalVerno.");
}

void draw_video(App& app, Ui& ui) {
  draw_title(ui, "Camera");
  // The name goes to whichever widget comes next, so draw_camera_choice has to draw its select box
  // before its buttons.
  name_next(ui, i18n::translate("Camera"));
  draw_camera_choice(app, ui);
  voice_row(app, ui, "Always preview video", &VoicePrefs::always_preview_video,
            "See your picture first, each time you turn on the camera.");
  voice_row(app, ui, "Hardware acceleration", &VoicePrefs::video_hardware_acceleration,
            "Uses the graphics card to encode and decode video.");
}

// The preferences list the muted cues by name, and a cue that isn't listed is heard. Erasing first
// keeps a name from being listed twice: muting a muted cue still leaves one entry.
void set_cue_enabled(App& app, SoundCue cue, bool is_enabled) {
  auto& muted = app.state<prefs::Notifications>().muted_cues;
  std::erase(muted, audio::cue_name(cue));
  if (!is_enabled) muted.emplace_back(audio::cue_name(cue));
  prefs::save(app);
}

void sound_cue_row(App& app, Ui& ui, const CueRow& row) {
  setting_row(ui, row.label, {}, [&](Ui& ui) {
    bool on = std::ranges::count(app.state<prefs::Notifications>().muted_cues, audio::cue_name(row.cue)) == 0;
    const Response toggle = toggle_switch(ui, on);
    toggle.describe(WidgetNode::Checkbox, i18n::translate(row.label), on ? "on" : "off");
    // The new value travels in the task, and the list changes there, not while the rows are being
    // drawn from it.
    if (toggle.changed()) app.later([&row, on](App& app) { set_cue_enabled(app, row.cue, on); });
    ui.space(12);
    // Each preview link has the same text, so the name of its cue is what tells them apart.
    if (row.has_preview) name_next(ui, i18n::translate(row.label));
    if (row.has_preview && inline_link(ui, "Play a Preview", fonts::plain(13), palette::current().text_link).clicked())
      app.later([&row](App& app) { app::preview_cue(app, row.cue, app.state<VoicePrefs>().output_volume / 100); });
  });
}

void draw_sounds(App& app, Ui& ui) {
  bool& is_silent = app.state<prefs::Notifications>().sounds_off;
  // Taken before the row below can change is_silent, so the rows under it keep their state until
  // the next frame.
  const bool is_audible = !is_silent;
  if (is_silent) preference_row(app, ui, "Disable all notification sounds", is_silent);  // it disables the rows below
  voice_row(app, ui, "Voice chimes", &VoicePrefs::sounds);
  // A single chime can be set only while sounds in general and the voice chimes are both on.
  ui.enabled_if(is_audible && app.state<VoicePrefs>().sounds, [&](Ui& ui) {
    for (const CueRow& row : CUES) sound_cue_row(app, ui, row);
  });
}

void open_log_folder(App& app) {
  app::open_address(app, data_folders::config(), "Couldn't open the folder.");
}

// Resets the whole of VoicePrefs, so devices, volumes and the push-to-talk key go too. The muted
// cues live in another preference and need their own clearing and save; the other notification
// settings, sounds_off among them, stay.
void reset_voice(App& app) {
  app.state<VoicePrefs>() = {};
  prefs::save_voice(app);
  app.state<prefs::Notifications>().muted_cues.clear();
  prefs::save(app);
}

void draw_troubleshooting(App& app, Ui& ui) {
  preference_row(app, ui, "Debug logging", app.state<prefs::Advanced>().debug_logging);
  setting_row(ui, "Log files", {}, [&](Ui& ui) {
    if (button(ui, "Open Folder", {.kind = ButtonKind::Neutral}).clicked()) app.later(open_log_folder);
  });
  bool& is_armed = settings_frame::state<VoicePage>(app).is_reset_armed;
  setting_row(ui, "Reset all Voice & Video settings", {}, [&](Ui& ui) {
    const ButtonLook look{.kind = is_armed ? ButtonKind::Danger : ButtonKind::Neutral};
    const Response reset = button(ui, is_armed ? Caption("Click again to reset") : Caption("Reset"), look);
    if (is_armed || reset.clicked()) reset.must_be_seen();
    // Has to come before the next line, which disarms the button on this same click.
    if (reset.clicked() && is_armed) app.later(reset_voice);
    // The first click arms, the second disarms after its reset was queued, and a click elsewhere
    // disarms without resetting. With neither, the state stays as it is.
    if (reset.clicked() || reset.clicked_elsewhere()) is_armed = reset.clicked() && !is_armed;
  });
}

// Run when the page is left. Nothing else would end a recording then, as only shortcut_row reads
// its keyboard, and shortcuts would stay off for as long as it lasted.
void leave(App& app) {
  stop_mic_test(app);
  stop_recording_shortcut(app);
  camera::stop_camera_test(app);
  settings_frame::state<VoicePage>(app) = {};
}

// The words after each function repeat labels from that section, such as those of the cues, so a
// label changed above has to be changed here too.
constexpr settings_frame::Section SECTIONS[] = {
    {"Voice", draw_voice, {"Microphone", "Speaker", "Input Volume", "Output Volume", "Mic Test", "Input Sensitivity"}},
    {"Input Profile",
     draw_profile,
     {"Voice Isolation", "Noise suppression", "Echo cancellation", "Automatic gain control"}},
    {"Input Mode", draw_push_to_talk, {"Push to talk", "Shortcut"}},
    {"Video", draw_video, {"Camera", "Test Video", "Always preview video", "Hardware acceleration"}},
    {"Sounds",
     draw_sounds,
     {"Voice chimes", "Mute My Microphone", "Unmute My Microphone", "Deafen", "Undeafen", "Voice Disconnected",
      "User Join", "User Leave", "User Moved", "Stream Started", "Stream Stopped", "Viewer Join", "Viewer Leave",
      "Outgoing Ring", "Incoming Ring"}},
    {"Troubleshooting", draw_troubleshooting, {"Debug logging", "Log files", "Reset all Voice & Video settings"}},
};

}

// A constexpr object is local to its file unless it was declared extern before, so the declaration
// in voice_page.h must be included above.
constexpr settings_frame::Page VOICE_PAGE{
    .key = "VOICE", .title = "Voice & Video", .icon = icons::MICROPHONE, .sections = SECTIONS, .left = leave};

}
