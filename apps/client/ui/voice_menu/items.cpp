/*
 * Makes rows that draw themselves as checks and sliders. While drawing they only notice clicks and
 * drags, and hand the resulting change to app.later, so state isn't altered in the middle of
 * building a frame. The next build of the menu brings the new value in.
 */
#include "ui/voice_menu/items.h"

#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "local/prefs/notifications.h"
#include "ui/widgets/tooltips.h"

namespace ui::voice_menu {

MenuItem check_item(App& app, CheckItem check) {
  // The blank icon keeps a column free in front of the label, and the dot is painted into it
  // below.
  const char* room_for_dot = check.dot ? " " : "";
  MenuItem item{.label = check.label, .icon = room_for_dot, .mark = menu::Mark::Check};
  item.draw = [&app, room_for_dot, check = std::move(check)](Ui& ui) {
    const Response row = menu::row(
        ui, check.label, {.icon = room_for_dot, .mark = menu::Mark::Check, .on = check.on, .enabled = check.enabled});
    if (check.dot) ui.painter().circle({row.rect.min.x + 18, row.rect.center().y}, 5, *check.dot);
    if (tooltip(row, check.tooltip).clicked()) app.later(check.flip);
  };
  return item;
}

MenuItem slider_item(App& app, const char* label, float value, const SliderRange& range,
                     std::function<void(App&, float)> set) {
  return {.label = label, .draw = [=, &app](Ui& ui) {
            // Each drawing starts from the value the item was built with; the slider moves this
            // copy.
            float slid_to = value;
            const Slid slid = slider_row(ui, Id::of("voice_slider", label), label, slid_to, range);
            // The last change is queued ahead of the save, for a frame that has both.
            if (slid.changed) app.later([set, slid_to](App& app) { set(app, slid_to); });
            if (slid.released) app.later(prefs::save_voice);
          }};
}

MenuItem deafen_item(App& app) {
  return check_item(app, {"Deafen", app.state<prefs::SelfVoice>().self_deaf, voice_call::toggle_deafen});
}

}
