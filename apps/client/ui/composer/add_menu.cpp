/*
 * Builds the menu that opens above the message box's button and offers what the channel's
 * permissions allow. `toggle_add_menu` passes a function that makes the items, not a finished
 * list, and the entries act by calling the composer, the dialogs or a wish. Scheduling from a
 * preset just writes `send_at` into the draft; sending is left to the message box.
 */
#include "ui/composer/add_menu.h"

#include "app/messages/drafts.h"
#include "app/wishes/composer.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "text/format/time_texts.h"
#include "ui/compose_tools/poll_dialog.h"
#include "ui/compose_tools/schedule_dialog.h"
#include "ui/composer/composer.h"
#include "ui/composer/uploads.h"
#include "ui/context_menu/context_menu.h"
#include "ui/widgets/icons.h"

namespace ui::composer {
namespace {

using context_menu::MenuItems;

// Opening and the open check must use the same id, or `is_add_menu_open` would ask about a
// different menu.
constexpr std::string_view ID = "add_menu";

// An unknown channel gives false, and so does a type other than text or announcement, whatever the
// permissions say.
bool can_create_thread(const store::Store& store, Snowflake id) {
  const Channel* channel = store::channel(store, id);
  const bool has_threads =
      channel && (channel->type == ChannelType::Text || channel->type == ChannelType::Announcement);
  return has_threads && store::allows(store, id, CREATE_PUBLIC_THREADS);
}

MenuItems schedule_items(Snowflake channel) {
  MenuItems items;
  // The time is copied into the action, since `preset` is gone when the user clicks. Choosing a
  // preset replaces a time that the draft already had.
  for (const format::SchedulePreset& preset : format::schedule_presets())
    items.push_back({.label = preset.label,
                     .action = [channel, at = preset.unix_ms](App& app) { app::draft(app, channel).send_at = at; }});
  // This changes nothing in the draft yet: the dialog writes the time when it is confirmed.
  items.push_back(
      {.label = "Custom...", .action = [=](App& app) { compose_tools::open_schedule_dialog(app, channel); }});
  return items;
}

// The order of the pushes is the order in the menu. An entry without its permission is left out
// rather than shown disabled.
MenuItems items_of(App& app, Snowflake channel) {
  MenuItems items;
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
  // This has no permission check, so the menu has at least one entry. Its submenu is built
  // together with it, presets included.
  items.push_back({.label = "Schedule Message", .icon = icons::CLOCK, .children = schedule_items(channel)});
  return items;
}

}

void toggle_add_menu(App& app, Snowflake channel, const Rect& button) {
  context_menu::toggle(
      app, {.id = ID, .side = popout::Side::Above, .opener = button}, [=](App& app) { return items_of(app, channel); },
      app::Lives::Channel);
}

bool is_add_menu_open(App& app) {
  return context_menu::is_open(app, ID);
}

}
