#include "ui/profile/sections/listen_along.h"

#include <algorithm>
#include <optional>

#include "backend/commands/music.h"
#include "backend/link.h"
#include "store/presences.h"
#include "store/users.h"
#include "style/fonts.h"
#include "text/format/local_time.h"
#include "ui/widgets/emoji_text.h"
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
  constexpr float ICON_ROOM = 22;
  if (!is_shared_music(activity) || activity.sync_id.empty() || store::is_me(app.store(), look.user)) return;
  const bool listens = app.state<ListeningAlong>().user == look.user;
  ui.space(8);
  const Response button = ui.allocate({ui.available_width(), 32}, Sense::clicks());
  const bool lit = button.hovered() || button.has_focus();
  ui.painter().rect(button.rect, CornerRadii::same(8), palette::faint((listens ? 61 : 41) + (lit ? 20 : 0)));
  const std::string_view caption = i18n::translate(listens ? "Stop Listening Along" : "Listen Along");
  const FontSpec font = fonts::medium(13);
  const Vec2 middle = button.rect.center();
  const float left = middle.x - (caption_size(ui.painter(), caption, font).x + ICON_ROOM) / 2;
  paint_icon(ui.painter(), {left + 8, middle.y}, icons::HEADPHONES, 15, look.colours.header_primary);
  ui.painter().text({left + ICON_ROOM, middle.y}, LEFT_CENTER, caption, font, look.colours.header_primary);
  if (button.hand().describe(WidgetNode::Button, caption).clicked())
    app.later([user = look.user](App& app) { toggle(app, user); });
}

}
