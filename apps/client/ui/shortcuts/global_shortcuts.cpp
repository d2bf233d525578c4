/*
 * Runs the shortcuts that work all over the window. A table ties each combination to a function
 * and to the conditions under which it may run. On each call, matching key events are first taken
 * out of the input and collected, and then the collected shortcuts are judged and run in the order
 * of the presses. Some actions are wrapped: one wrapper closes what is in the way before it
 * toggles a window, the other speaks the new voice state. The overlay gets its keys before the
 * table is consulted.
 */
#include "ui/shortcuts/global_shortcuts.h"

#include <algorithm>
#include <iterator>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/navigation.h"
#include "app/settings/preferences.h"
#include "calls/voice_call.h"
#include "local/prefs/appearance.h"
#include "local/prefs/notifications.h"
#include "toolkit/context.h"
#include "toolkit/groups.h"
#include "ui/friends/friends_home.h"
#include "ui/login/captcha_prompt.h"
#include "ui/profile/popout_host.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/search/search_bar.h"
#include "ui/settings/voice/shortcut_row.h"
#include "ui/settings/window.h"
#include "ui/settings_frame/window.h"
#include "ui/shortcuts/overlay.h"
#include "ui/widgets/open_layers.h"

namespace ui::shortcuts {
namespace {

using prefs::ZOOM_STEPS;

// Zoom is a float, so a stored value may miss its step by a rounding error. Differences up to this
// count as none.
constexpr float SAME_ZOOM = 0.001f;

void set_zoom(App& app, float zoom) {
  float& current = app.state<prefs::Appearance>().zoom;
  // Also keeps a key held at the last step from saving the preferences again and again.
  if (std::abs(zoom - current) <= SAME_ZOOM) return;
  current = zoom;
  prefs::save(app);
}

void zoom_in(App& app) {
  // Finds the first step clearly above the current zoom, which needs ZOOM_STEPS in rising order. A
  // zoom of 0.9995 is searched as 1.0005, so a step at 1 counts as already reached. Past the end
  // the highest step is chosen.
  const auto next = std::ranges::upper_bound(ZOOM_STEPS, app.state<prefs::Appearance>().zoom + SAME_ZOOM);
  set_zoom(app, next == std::end(ZOOM_STEPS) ? ZOOM_STEPS[std::size(ZOOM_STEPS) - 1] : *next);
}

void zoom_out(App& app) {
  // The mirror image: the first step not clearly below the current zoom is found, and the one
  // before it is taken. At the lowest step there is none before, so it stays.
  const auto next = std::ranges::lower_bound(ZOOM_STEPS, app.state<prefs::Appearance>().zoom - SAME_ZOOM);
  set_zoom(app, next == std::begin(ZOOM_STEPS) ? *next : *std::prev(next));
}

void reset_zoom(App& app) {
  set_zoom(app, 1);
}

void toggle_full_screen(App& app) {
  // While the window's state is unknown it counts as not full, so the first press asks for full
  // screen.
  const bool full = app.ctx().input().window.fullscreen.value_or(false);
  app.ctx().send({.kind = WindowCommand::Fullscreen, .flag = !full});
}

void reload(App& app) {
  settings_frame::leave(app, app::reload_account);
}

// Picks one search field: that of the settings while any layer is open, else the channel's, else
// that of the friends page. Elsewhere nothing happens, though the key press is still used up.
void focus_search(App& app) {
  if (open_layers::any(app.ctx())) return settings_frame::focus_search(app);
  const app::Place& place = app::place(app);
  if (place.channel && !place.home) return search::focus_search_bar(app);
  if (!place.guild && place.page == app::HomePage::Friends) friends::focus_search(app);
}

bool is_profile_open(App& app) {
  return app.state<profile::UserPopout>().user.has_value();
}

// Closes the overlay and any profile first, as a profile's field would take what is typed next. They count as open
// until a pass has been drawn without them, so `toggle` waits that long.
template <void (*toggle)(App&)> void in_their_place(App& app) {
  // With nothing to close there is nothing to wait for, so the toggle runs at once.
  if (!is_overlay_open(app) && !is_profile_open(app)) return toggle(app);
  if (is_overlay_open(app)) toggle_overlay(app);
  profile::close_profiles(app);
  // The inner `later` is queued only when the outer one runs, which is what puts a second round
  // between the closing and the toggle.
  app.later([](App& app) { app.later(toggle); });
}

// After a shortcut, screen readers say the new state, as there is no button that they could read.
template <void (*toggle)(App&)> void toggle_and_tell(App& app) {
  const auto& self = app.state<prefs::SelfVoice>();
  // Copied before the toggle, because `self` is a reference and shows the new state afterwards.
  const bool was_deaf = self.self_deaf;
  toggle(app);
  const store::VoiceFlags by_server = voice_call::own_voice_flags(app);
  const voice_call::VoiceCall* call = voice_call::current(app);
  // The first reason that applies is spoken, with the server's mute ahead of the user's own. Being
  // deafened counts as muted too.
  const char* microphone = by_server.server_imposed           ? "Server Muted"
                           : self.self_mute || self.self_deaf ? "Microphone muted"
                           : call && call->lacks_microphone   ? "No Microphone"
                                                              : "Microphone on";
  // Hearing is mentioned only if the toggle changed it, and then before the microphone, which is
  // always spoken.
  if (self.self_deaf != was_deaf)
    speak(app.ctx(), i18n::translate(by_server.server_deafened ? "Server Deafened"
                                     : self.self_deaf          ? "Deafened"
                                                               : "Sound on"));
  speak(app.ctx(), i18n::translate(microphone));
}

// Lists what Ctrl+K may act over: the switcher itself, so that the same key closes it again, and
// the two things that `in_their_place` closes.
bool closes_for_switcher(App& app) {
  return quick_switcher::is_open(app) || is_overlay_open(app) || is_profile_open(app);
}

bool closes_for_settings(App& app) {
  return settings::is_open(app) || closes_for_switcher(app);
}

// Any is for keys such as plus or the question mark, which need Shift on some keyboard layouts and
// not on others.
enum class Shift : uint8_t { Up, Down, Any };

struct Shortcut {
  Key key;
  bool ctrl, alt;
  Shift shift;
  void (*run)(App&);
  // SignedIn needs a wanted session and no pending captcha. NothingOpen needs that as well as no
  // layer in the way. Always works on the login page too.
  enum When : uint8_t { SignedIn, NothingOpen, Always } when = SignedIn;  // NothingOpen: no popout or dialog either
  // Whether a held key runs it again and again, which suits zooming; a toggle would flicker.
  bool repeats = false;
  bool (*gives_way)(App&) = nullptr;  // for NothingOpen: true if what is open may be closed for it
};
// clang-format off: one line each, or branches that add some side by side won't merge
constexpr Shortcut SHORTCUTS[] = {
    {Key::ArrowLeft, false, true, Shift::Up, app::go_back, Shortcut::NothingOpen},
    {Key::ArrowRight, false, true, Shift::Up, app::go_forward, Shortcut::NothingOpen},
    {Key::K, true, false, Shift::Up, in_their_place<quick_switcher::toggle>, Shortcut::NothingOpen, false, closes_for_switcher},
    {Key::Comma, true, false, Shift::Up, in_their_place<settings::toggle>, Shortcut::NothingOpen, false, closes_for_settings},
    {Key::F, true, false, Shift::Up, focus_search},
    {Key::R, true, false, Shift::Any, reload},
    {Key::Slash, true, false, Shift::Any, toggle_overlay},
    {Key::Questionmark, true, false, Shift::Any, toggle_overlay},
    {Key::M, true, false, Shift::Down, toggle_and_tell<voice_call::toggle_mute>},
    {Key::D, true, false, Shift::Down, toggle_and_tell<voice_call::toggle_deafen>},
    {Key::Plus, true, false, Shift::Any, zoom_in, Shortcut::Always, true},
    {Key::Equals, true, false, Shift::Any, zoom_in, Shortcut::Always, true},
    {Key::Minus, true, false, Shift::Any, zoom_out, Shortcut::Always, true},
    {Key::Num0, true, false, Shift::Any, reset_zoom, Shortcut::Always},
    {Key::F11, false, false, Shift::Up, toggle_full_screen, Shortcut::Always},
};
// clang-format on

bool matches(const Shortcut& shortcut, const event::KeyPress& key) {
  const Modifiers& held = key.modifiers;
  // Ctrl and Alt must match exactly, so Ctrl+Alt+K isn't taken for Ctrl+K. For Up, the inner
  // comparison is false, which equals `held.shift` only while Shift is released.
  return shortcut.key == key.key && shortcut.ctrl == held.ctrl && shortcut.alt == held.alt &&
         (shortcut.shift == Shift::Any || (shortcut.shift == Shift::Down) == held.shift);
}

}

void run_global_shortcuts(App& app, Context& ctx) {
  // Key presses are left in the input, for the row that records them, and no shortcut runs
  // meanwhile.
  if (settings::is_recording_shortcut(app))
    return void(ctx.input().remove_events<event::Text>());  // the recorded key must not type anything
  const bool all_work = app.state<app::Session>().wanted && !login::is_captcha_pending(app);
  // Comes before the table, so an Escape in this input has already closed the overlay when the
  // shortcuts pressed with it are judged.
  take_overlay_keys(app, ctx.input());
  std::vector<const Shortcut*> pressed;
  // The actions aren't run in here, as they may touch the input while its events are being moved
  // about.
  std::erase_if(ctx.input().events, [&](const Event& event) {
    const auto* key = std::get_if<event::KeyPress>(&event);
    if (!key) return false;
    const auto shortcut = std::ranges::find_if(SHORTCUTS, [&](const Shortcut& s) { return matches(s, *key); });
    // A shortcut that can't work yet stays in the input, so the login page's fields still receive
    // the key.
    if (shortcut == std::end(SHORTCUTS) || (!all_work && shortcut->when != Shortcut::Always)) return false;
    // Releases and unwanted repeats are removed without running anything: holding Ctrl+K toggles
    // the switcher once.
    if (key->pressed && (!key->repeat || shortcut->repeats)) pressed.push_back(shortcut);
    return true;
  });
  for (const Shortcut* shortcut : pressed) {
    // Judged just before each run, so what an earlier shortcut opened or closed already counts. A
    // refused shortcut is dropped, not put back into the input.
    const bool is_refused = shortcut->when == Shortcut::NothingOpen && open_layers::any_stays(ctx) &&
                            !(shortcut->gives_way && shortcut->gives_way(app));
    if (!is_refused) shortcut->run(app);
  }
}

}
