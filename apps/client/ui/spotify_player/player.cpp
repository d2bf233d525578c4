/*
 * Keeps Heard close to the real player by polling and by showing the user's actions before they
 * are answered. Polls and actions both go out through ask, which counts them. state_arrived takes
 * over a state only when nothing else is unanswered, and action_failed asks for a fresh one. poll
 * has to run in every frame: it sends the next request when it is due and books the redraw that
 * will bring it there.
 */
#include "ui/spotify_player/player.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/toasts.h"
#include "backend/commands/music.h"
#include "backend/link.h"
#include "base/log.h"
#include "local/prefs/experiments.h"
#include "toolkit/context.h"
#include "toolkit/movement.h"

namespace ui::spotify_player {
namespace {

// Counts the actions that haven't been answered. Each is answered by one state, or by a failure.
struct Asked {
  std::optional<double> at;
  int unanswered = 0;
};

void ask(App& app, Action action) {
  auto& asked = app.state<Asked>();
  asked.at = app.ctx().input().time;
  ++asked.unanswered;
  send_command(app.link(), commands::SpotifyControl{std::move(action)});
}

// True: no later answer is on its way.
bool note_answer(App& app) {
  int& unanswered = app.state<Asked>().unanswered;
  // Kept at 0 or above, because poll resets the count when the connection is lost and an answer
  // may still come after that.
  unanswered = std::max(unanswered - 1, 0);
  return unanswered == 0;
}

double seconds_between_polls(const Heard& heard, const toolkit::InputState& input) {
  if (heard.error) return 30;
  if (const auto& track = heard.playback) {
    if (!track->is_playing) return 10;
    // The track should be over by now, so the next one is looked for every second.
    if (track->duration_ms > 0 && progress_ms(heard, input.time) >= track->duration_ms) return 1;
  }
  return input.focused ? 3 : 10;
}

void show_early(PlayerState& track, const Action& action) {
  switch (action.kind) {
  case Action::Play:
  case Action::Pause:
    track.is_playing = action.kind == Action::Play;
    break;
  case Action::Seek:
    track.progress_ms = action.number;
    break;
  case Action::Shuffle:
    track.shuffle = action.number != 0;
    break;
  case Action::Repeat:
    track.repeat = action.text;
    break;
  case Action::Volume:
    track.volume = uint8_t(action.number);
    break;
  default:
    break;
  }
}

}

bool is_enabled(App& app) {
  return app.state<prefs::Advanced>().experiments.spotify_player;
}

uint64_t progress_ms(const Heard& heard, double now) {
  if (!heard.playback) return 0;
  // A track at 30,000 ms when the clock said 10 s is at 32,500 when it says 12.5. Paused, it stays
  // at 30,000.
  const double passed = heard.playback->is_playing ? std::max(now - heard.at, 0.) : 0;
  return std::min(heard.playback->progress_ms + uint64_t(passed * 1000), heard.playback->duration_ms);
}

void control(App& app, Action action) {
  if (auto& heard = app.state<Heard>(); heard.playback) {
    const double now = app.ctx().input().time;
    // Must come before both lines below. Progress is counted from `at` and only while playing, so
    // a pause applied first would throw the knob back to the last answer.
    heard.playback->progress_ms = progress_ms(heard, now);
    heard.at = now;
    show_early(*heard.playback, action);
  }
  ask(app, std::move(action));
}

void poll(App& app, toolkit::Context& ctx) {
  constexpr double PROGRESS_STEP = 0.5;
  if (!is_enabled(app)) return;
  auto& asked = app.state<Asked>();
  if (app.state<app::Session>().connection != app::Connection::Connected) {
    asked = {};  // the answers of a session that has ended never come
    return;
  }
  const auto& heard = app.state<Heard>();
  const double now = ctx.input().time, interval = seconds_between_polls(heard, ctx.input());
  // The interval runs from the last request, not from its answer. While one is unanswered no poll
  // is sent.
  if (asked.unanswered == 0 && (!asked.at || now - *asked.at >= interval)) ask(app, {Action::Refresh});
  // A playing track is redrawn twice a second for its progress, if the window is watched. In the
  // other branch `at` is set: without it, the line above would have asked and left a request
  // unanswered.
  if (heard.playback && heard.playback->is_playing && toolkit::is_watched(ctx))
    ctx.request_redraw_after(PROGRESS_STEP);
  else if (asked.unanswered == 0)
    ctx.request_redraw_after(*asked.at + interval - now);
}

void state_arrived(App& app, events::SpotifyState&& event) {
  if (!note_answer(app)) return;  // it would undo what was clicked since
  auto& heard = app.state<Heard>();
  if (event.player) {
    // Replaces the whole state, which also clears the error and starts the progress clock again.
    heard = {std::move(*event.player), app.ctx().input().time, {}};
    return;
  }
  log::info("talverno::ui::spotify_player", "spotify controller: {}", event.player.error().text);
  heard.error = std::move(event.player.error().text);
}

void action_failed(App& app, events::SpotifyFailed&& event) {
  note_answer(app);
  app::toast_error(app, event.text);
  // control has already shown the action as done, so only a fresh state can take it back.
  ask(app, {Action::Refresh});
}

}
