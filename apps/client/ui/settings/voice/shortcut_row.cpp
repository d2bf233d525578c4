#include "ui/settings/voice/shortcut_row.h"

#include "calls/preferences.h"
#include "platform/global_keys.h"
#include "toolkit/movement.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/key_cap.h"
#include "ui/widgets/setting_rows.h"

namespace ui::settings {
namespace {

constexpr double POLL_SECONDS = 0.015;
constexpr uint32_t ESCAPE = 27;  // cancels, by its key event, which the window must not get

struct Recording {
  std::unique_ptr<global_keys::Keyboard> keyboard;  // null: not recording
  bool keys_were_up = false;                        // so that the key that pressed the button isn't recorded
  uint32_t key = 0;                                 // recorded once released, so that it presses no button
};

// The keyboard is read even if another window has the focus, so the recording ends when this window loses it.
void record(App& app, Ui& ui, Recording& recording) {
  InputState& input = ui.input();
  const auto key = recording.keyboard->held_key();
  const bool is_cancelled = input.key_pressed(Key::Escape) || !is_watched(ui.ctx());
  input.remove_events<event::KeyPress>();
  ui.ctx().request_redraw_after(POLL_SECONDS);
  if (is_cancelled) return app.later(stop_recording_shortcut);
  if (key && key != ESCAPE && recording.keys_were_up) recording.key = *key;
  if (key) return;
  recording.keys_were_up = true;
  if (!recording.key) return;
  app.state<prefs::VoicePrefs>().ptt_key = std::exchange(recording, {}).key;
  app.later(prefs::save_voice);
}

}

void shortcut_row(App& app, Ui& ui) {
  auto& recording = settings_frame::state<Recording>(app);
  if (recording.keyboard) record(app, ui, recording);
  const uint32_t key = app.state<prefs::VoicePrefs>().ptt_key;
  setting_row(ui, "Shortcut", key ? Caption() : "No keybind set", [&](Ui& ui) {
    const char* const caption = recording.keyboard ? "Press a key…" : key ? "Edit Keybind" : "Record Keybind";
    const Response edit = button(ui, caption, {.kind = recording.keyboard ? ButtonKind::Primary : ButtonKind::Neutral});
    edit.describe(WidgetNode::Button, i18n::translate(caption), key ? global_keys::key_name(key) : "");
    if (edit.clicked()) {
      recording = {recording.keyboard ? nullptr : std::make_unique<global_keys::Keyboard>()};
      ui.ctx().request_redraw();
    }
    ui.space(8);
    if (key) key_cap(ui, global_keys::key_name(key));
  });
}

bool is_recording_shortcut(App& app) {
  return settings_frame::state<Recording>(app).keyboard != nullptr;
}

void stop_recording_shortcut(App& app) {
  settings_frame::state<Recording>(app) = {};
}

}
