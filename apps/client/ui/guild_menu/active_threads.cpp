#include "store/active_threads.h"

#include <algorithm>
#include <vector>

#include "app/navigation.h"
#include "base/text/characters.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/guild_menu/dialogs.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/modal.h"

namespace ui::guild_menu {
namespace {

struct ActiveThreads {
  std::optional<Snowflake> guild;
};

// By their channels' names, and in a channel the newest first.
std::vector<const Channel*> active_threads(const store::Store& store, Snowflake guild) {
  std::vector<const Channel*> threads;
  const auto channels = store->guild_channels.find(guild);
  if (channels == store->guild_channels.end()) return threads;
  for (const Snowflake parent : channels->second) {
    if (!store::can_view_channel(store, parent)) continue;
    std::ranges::copy(store::active_threads_of(store, parent), std::back_inserter(threads));
  }
  std::ranges::stable_sort(threads, {},
                           [&](const Channel* thread) { return store::channel_name(store, *thread->parent_id); });
  return threads;
}

bool draw_thread(Ui& ui, const Channel& thread) {
  const auto& colours = palette::current();
  const Response row = list_row(ui, {.name = thread.name,
                                     .id = Id::of("active_thread", thread.id),
                                     .height = 44,
                                     .radius = 8,
                                     .fill = Shades{palette::faint(20), palette::faint(41)}});
  const Vec2 left{row.rect.min.x, row.rect.center().y};
  const uint32_t messages = thread.message_count;
  const std::string count =
      i18n::translate_format(messages == 1 ? "1 Message" : "{count} Messages", {{"count", std::to_string(messages)}});
  const Rect counted =
      ui.painter().text({row.rect.max.x - 12, left.y}, RIGHT_CENTER, count, fonts::plain(13), colours.text_muted);
  paint_icon(ui.painter(), left + Vec2{20, 0}, icons::THREAD, 18, colours.interactive_normal);
  paint_line(ui, left + Vec2{40, 0}, thread.name, fonts::medium(15), colours.header_primary,
             counted.min.x - left.x - 48);
  return row.clicked();
}

void active_thread_list(App& app, Ui& ui, Snowflake guild) {
  const auto threads = active_threads(app.store(), guild);
  if (threads.empty()) description(ui, "There are no active threads.");
  ui.spacing().y = 6;
  std::optional<Snowflake> parent;
  for (const Channel* thread : threads) {
    if (std::exchange(parent, thread->parent_id) != thread->parent_id) {
      ui.space(8);
      label(ui, "# " + text::upper(store::channel_name(app.store(), *parent)), fonts::bold(12),
            palette::current().text_muted);
    }
    if (!draw_thread(ui, *thread)) continue;
    app.later([id = thread->id](App& app) { app::open_channel(app, id); });
    modal::dismiss(ui);
  }
}

}

bool has_active_threads(App& app, Snowflake guild) {
  return !active_threads(app.store(), guild).empty();
}

void open_active_threads(App& app, Snowflake guild) {
  app.state<ActiveThreads>().guild = guild;
}

void draw_active_threads(App& app, Context& ctx) {
  auto& guild = app.state<ActiveThreads>().guild;
  if (!guild || !store::guild(app.store(), *guild)) return guild.reset();
  const modal::Dialog look{.id = "active_threads",
                           .title = "Active Threads",
                           .width = 568,
                           .foot = modal::Foot::None,
                           .dim = modal::LIGHT_DIM};
  if (modal::show(ctx, look, [&](Ui& ui) { active_thread_list(app, ui, *guild); }) != modal::Open) guild.reset();
}

}
