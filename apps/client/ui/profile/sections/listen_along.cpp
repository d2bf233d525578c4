#include "ui/profile/sections/listen_along.h"

#include <algorithm>
#include <optional>

#include "backend/commands/music.h"
#include "backend/link.h"
#include "store/presences.h"
#include "store/users.h"
#include "text/format/local_time.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::profile {
namespace {

struct ListeningAlong {
  std::optional<Snowflake> user;
};

void toggle(App& app, Snowflake user) {
  auto& along = app.state<ListeningAlong>().user;
  if (along == user) return along.reset();
  const auto activities = store::activities(app.store(), user);
  const auto music = std::ranges::find_if(activities, is_shared_music);
  if (music == activities.end() || music->sync_id.empty()) return;
  const auto start = music->timestamps ? music->timestamps->start : std::nullopt;
  const int64_t position = start ? std::max<int64_t>(format::now_ms() - int64_t(*start), 0) : 0;
  send_command(app.link(), backend::commands::ListenAlong{music->sync_id, uint64_t(position)});
  along = user;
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

}
