#include "ui/composer/add_menu.h"

#include <utility>

#include "app/messages/drafts.h"
#include "app/wishes/composer.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "text/format/time_texts.h"
#include "ui/compose_tools/poll_dialog.h"
#include "ui/compose_tools/schedule_dialog.h"
#include "ui/composer/composer.h"
#include "ui/composer/uploads.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/menu.h"

namespace ui::composer {
namespace {

struct AddMenu {
  std::optional<Rect> button;  // none: closed
  Snowflake channel;
  static constexpr auto lives = app::Lives::Channel;
};

bool can_create_thread(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  const bool has_threads =
      channel && (channel->type == ChannelType::Text || channel->type == ChannelType::Announcement);
  return has_threads && store::allows(store, id, CREATE_PUBLIC_THREADS);
}

std::vector<menu::Item<app::Action>> schedule_items(Snowflake channel) {
  std::vector<menu::Item<app::Action>> items;
  for (const format::SchedulePreset& preset : format::schedule_presets())
    items.push_back({.label = preset.label,
                     .action = [channel, at = preset.unix_ms](App& app) { app::draft(app, channel).send_at = at; }});
  items.push_back(
      {.label = "Custom...", .action = [=](App& app) { compose_tools::open_schedule_dialog(app, channel); }});
  return items;
}

}

void toggle_add_menu(App& app, Snowflake channel, const Rect& button) {
  auto& menu = app.state<AddMenu>();
  menu = {menu.button ? std::nullopt : std::optional(button), channel};
}

bool is_add_menu_open(App& app) {
  return app.state<AddMenu>().button.has_value();
}

void draw_add_menu(App& app, Context& ctx) {
  auto& menu = app.state<AddMenu>();
  if (!menu.button) return;
  const Snowflake channel = menu.channel;
  std::vector<menu::Item<app::Action>> items;
  if (store::allows(app.store(), channel, ATTACH_FILES))
    items.push_back(
        {.label = "Upload a File", .action = [=](App& app) { choose_files(app, channel); }, .icon = icons::UPLOAD});
  if (can_create_thread(app.store(), channel))
    items.push_back({.label = "Create Thread", .action = wishes::CreateThread{channel}, .icon = icons::THREAD});
  if (store::allows(app.store(), channel, SEND_POLLS))
    items.push_back({.label = "Create Poll",
                     .action = [=](App& app) { compose_tools::open_poll_dialog(app, channel); },
                     .icon = icons::POLL});
  if (store::allows(app.store(), channel, USE_APPLICATION_COMMANDS))
    items.push_back(
        {.label = "Use Apps", .action = [=](App& app) { start_command(app, channel); }, .icon = icons::USE_APPS});
  items.push_back({.label = "Schedule Message", .icon = icons::CLOCK, .children = schedule_items(channel)});
  const auto outcome = menu::show(ctx, {.id = "add_menu", .side = popout::Side::Above, .opener = menu.button}, items);
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu = {};
}

}
