/*
 * Lets the user hear the same Spotify track as somebody else and keeps up when that track changes.
 * A click on the button toggles the shared ListeningAlong state, and joining sends the track to
 * the backend. follow_listening compares that state with the person's current activity, sends each
 * new track and ends when the music does.
 */
#include "ui/profile/sections/listen_along.h"

#include <algorithm>
#include <optional>

#include "app/toasts.h"
#include "backend/commands/music.h"
#include "backend/link.h"
#include "store/presences.h"
#include "store/users.h"
#include "text/format/local_time.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::profile {
namespace {

// No user means that nobody is being followed. The track keeps follow_listening from sending the
// same command in every frame.
struct ListeningAlong {
  std::optional<Snowflake> user;
  std::string track;  // the last one that was sent
};

const Activity* spotify_activity(App& app, Snowflake user) {
  for (const Activity& activity : store::activities(app.store(), user))
    if (is_shared_music(activity) && !activity.sync_id.empty()) return &activity;
  return nullptr;
}

void join(App& app, Snowflake user, const Activity& music) {
  const auto start = music.timestamps ? music.timestamps->start : std::nullopt;
  const uint64_t now = uint64_t(format::now_ms());
  // The position in the track is the time since its start: a start of 70000 at a time of 100000
  // gives 30000. An unknown start or one in the future gives 0, and the unsigned subtraction
  // cannot wrap.
  send_command(app.link(), commands::ListenAlong{music.sync_id, now - std::min(now, start.value_or(now))});
  app.state<ListeningAlong>() = {user, music.sync_id};
}

void toggle(App& app, Snowflake user) {
  // The activity is looked up when the queued click runs, so music that has ended by then starts
  // nothing. Choosing another person replaces the one followed so far.
  if (auto& along = app.state<ListeningAlong>(); along.user == user)
    along = {};
  else if (const Activity* music = spotify_activity(app, user))
    join(app, user, *music);
}

}

bool is_shared_music(const Activity& activity) {
  return activity.type == ActivityType::Listening && activity.party && activity.party->id.starts_with("spotify:");
}

void draw_listen_along(App& app, Ui& ui, const Activity& activity, const ActivityLook& look) {
  if (!is_shared_music(activity) || activity.sync_id.empty() || store::is_me(app.store(), look.user)) return;
  const bool listens = app.state<ListeningAlong>().user == look.user;
  ui.space(8);
  const ButtonLook button_look{.min_size = {ui.available_width(), 32},
                               .icon = icons::HEADPHONES,
                               .icon_room = 22,
                               .text_size = 13,
                               .bold = false,
                               .fill = Shades{palette::faint(listens ? 61 : 41), palette::faint(listens ? 81 : 61)},
                               .ink = look.colours.header_primary};
  if (button(ui, listens ? "Stop Listening Along" : "Listen Along", button_look).clicked())
    app.later([user = look.user](App& app) { toggle(app, user); });
}

void follow_listening(App& app, Context&) {
  auto& along = app.state<ListeningAlong>();
  if (!along.user) return;
  if (const Activity* music = spotify_activity(app, *along.user)) {
    // A pause or seek within the same track sends nothing; only another sync_id does.
    if (music->sync_id != along.track) join(app, *along.user, *music);
    return;
  }
  // Clearing the state first means that the next frame returns early, so the message appears once.
  along = {};
  app::toast(app, "They stopped listening to Spotify.");
}

}
