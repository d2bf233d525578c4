/*
 * Draws the rows and frames that settings pages share. Preference rows change the caller's record
 * in place and then queue prefs::save, so the new value shows before it is saved. The account row
 * has no record to change: it reads the account's document in each pass and queues a write of the
 * flipped copy.
 */
#include "ui/settings/rows.h"

#include <algorithm>
#include <cmath>

#include "app/settings/account_document.h"
#include "local/prefs/privacy.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/label.h"

namespace ui::settings {

void preference_row(App& app, Ui& ui, const Caption& title, bool& on, const Caption& description, bool enabled) {
  if (toggle_row(ui, title, on, description, enabled)) app.later(prefs::save);
}

void preference_row(App& app, Ui& ui, const Caption& title, float& value, std::span<const uint32_t> stops,
                    std::string (*text)(uint32_t)) {
  label(ui, title, fonts::medium(15), palette::current().header_primary);
  ui.space(8);
  // Clamped before the conversion, because a saved -3 would wrap to a huge unsigned number.
  // `stops` must not be empty, and its last value has to be the largest.
  auto stop = uint32_t(std::lround(std::clamp(value, 0.f, float(stops.back()))));
  if (stepped_slider(ui, title, stop, stops, text, true)) {
    value = float(stop);
    app.later(prefs::save);
  }
  ui.space(16);
}

void card(Ui& ui, Body body) {
  const Frame frame{.inner = Margin::same(16),
                    .corners = CornerRadii::same(8),
                    .fill = palette::faint(12),
                    .line = {1, palette::current().border}};
  frame.show(ui, [&](Ui& ui) {
    ui.set_min_width(ui.available_width());
    body(ui);
  });
  ui.space(8);
}

void note(Ui& ui, const Caption& text) {
  label(ui, text, fonts::plain(13), palette::current().text_muted);
}

void title_and_note(Ui& ui, const Caption& title, const Caption& text) {
  label(ui, title, fonts::medium(16), palette::current().header_primary);
  ui.space(4);
  note(ui, text);
}

bool hides_personal_data(App& app) {
  const auto& mode = app.state<prefs::StreamerMode>();
  return mode.streamer_mode && mode.streamer_hide_personal;
}

void account_row(App& app, Ui& ui, const Caption& title, const char* key, const Caption& description) {
  // A key that the document lacks reads as on, and nothing is written until the user flips the
  // switch.
  bool on = app::read_bool_setting(app, key, true);
  if (toggle_row(ui, title, on, description)) app.later([key, on](App& app) { app::write_setting(app, key, on); });
}

}
