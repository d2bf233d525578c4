/*
 * Runs the microphone test and draws its button and level meter. A click starts or stops the test
 * through app.later; while it runs, each frame reads the level in follow_level and asks for the
 * next redraw. All state sits in one MicTest, and assigning a new one ends the test and clears
 * level and failure together.
 */
#include "ui/settings/voice/microphone_row.h"

#include <algorithm>

#include "app/desktop/window.h"
#include "ui/settings_frame/page.h"
#include "ui/voice_menu/audio_choices.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/error_line.h"
#include "voice/call/controls.h"

namespace ui::settings {
namespace {

// About 30 redraws a second while a test runs.
constexpr double METER_SECONDS = 0.033;

struct MicTest {
  std::unique_ptr<voice::MicTest> running;
  float shown_db = voice::SILENT_DB;
  double asked_at = 0;
  Caption failure{};
};

// Starts from a fresh state, which drops an earlier test and its failure. asked_at is set to now,
// or the first reading would look like one after a long pause.
void start_mic_test(App& app) {
  auto& test = settings_frame::state<MicTest>(app) = {.asked_at = app.ctx().input().time};
  if (const auto engine = voice::engine())
    test.running = (*engine)->test_microphone();
  else
    test.failure = i18n::translate_format("Couldn't test the microphone: {e}", {{"e", engine.error().text}});
}

// No level means that the test has ended, and the time since the last reading tells why. After
// 0.03 seconds the microphone must have failed, which is reported; after 2 seconds the test ended
// for want of readers, and the row goes back to its start without a word.
void follow_level(MicTest& test, const InputState& input) {
  constexpr double LONG_PAUSE_SECONDS = 1.5;  // the test ends by itself if nobody reads its level
  const bool was_asked = input.time - std::exchange(test.asked_at, input.time) < LONG_PAUSE_SECONDS;
  if (const auto level = test.running->level_db())
    test.shown_db = shown_level_db(test.shown_db, *level, input.dt);
  else
    test = {.failure = was_asked ? Caption("Couldn't open the microphone. Check that it is connected.") : Caption()};
}

}

void mic_test_row(App& app, Ui& ui) {
  auto& test = settings_frame::state<MicTest>(app);
  if (app::is_window_forgotten(app)) test = {};
  if (test.running) follow_level(test, ui.input());
  // Asked again, since follow_level may just have ended the test.
  if (test.running) ui.ctx().request_redraw_after(METER_SECONDS);
  ui.row([&](Ui& ui) {
    ui.spacing().x = 14;
    if (button(ui, test.running ? Caption("Stop Testing") : Caption("Mic Test"), {.min_size = {112, 36}}).clicked())
      app.later(test.running ? stop_mic_test : start_mic_test);
    const Rect meter = ui.allocate({std::max(60.f, ui.available_width()), 32}).rect;
    // The threshold is read each frame, so the meter follows the sensitivity setting during a
    // test.
    voice_menu::paint_level_meter(ui.painter(), meter.grown(0, -4),
                                  {.level_db = test.shown_db,
                                   .threshold_db = app.state<prefs::VoicePrefs>().input_sensitivity,
                                   .loudest_db = -10,
                                   .bar = 3});
  });
  if (test.failure.empty()) return;
  ui.space(8);
  error_line(ui, test.failure);
}

void stop_mic_test(App& app) {
  settings_frame::state<MicTest>(app) = {};
}

// At most 40 dB a second downwards: from -10, a silent frame of 0.05 seconds shows -12. A frame
// counts for 0.1 seconds at most, so a hitch lowers the bar by no more than 4 dB.
float shown_level_db(float shown_before, float measured, float frame_seconds) {
  constexpr float FALL_DB_PER_SECOND = 40, LONGEST_FRAME = 0.1f;
  return std::max(measured, shown_before - FALL_DB_PER_SECOND * std::min(frame_seconds, LONGEST_FRAME));
}

}
