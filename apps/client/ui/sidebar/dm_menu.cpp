#include "ui/sidebar/dm_menu.h"

#include <vector>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/messages/read_marks.h"
#include "app/wishes/channel_settings.h"
#include "app/wishes/people.h"
#include "calls/ringing.h"
#include "discord/model/flags.h"
#include "discord/routes/notification_settings.h"
#include "store/channels.h"
#include "store/notification_settings.h"
#include "store/read_states.h"
#include "ui/context_menu/context_menu.h"
#include "ui/friends/nickname_dialog.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/group_dm/leave_dialog.h"
#include "ui/sidebar/dm_list.h"
#include "ui/widgets/icons.h"

namespace ui::sidebar::dm_menu {
namespace {

using channel_settings_flag::PINNED;
using context_menu::MenuItem, context_menu::MenuItems;

constexpr float WIDTH = 196;

struct Flags {
  Snowflake channel;
  uint64_t flags = 0;
};

Flags put(App& app, Flags wanted, AsOf as_of) {
  auto settings = store::channel_notifications(app.store(), wanted.channel);
  std::swap(settings.flags, wanted.flags);
  store::change_channel_notifications(app.store(), {}, wanted.channel, std::move(settings), as_of);
  return wanted;
}

void toggle_pin(App& app, Snowflake channel) {
  const Flags wanted{channel, store::channel_notifications(app.store(), channel).flags ^ PINNED};
  if (app.state<app::Session>().demo) return void(put(app, wanted, AsOf::mine()));
  app::change(app, routes::change_conversation_notifications(channel, {.flags = wanted.flags}), wanted, put,
              "Couldn't save the pin: {e}");
}

MenuItem read_item(const store::Store& store, const Channel& channel) {
  const Snowflake id = channel.id;
  if (store::channel_unread(store, id))
    return {.label = "Mark As Read", .action = [=](App& app) { app::mark_channel_read(app, id); }};
  return {.label = "Mark Unread",
          .action = [id, last = channel.last_message_id.value_or(Snowflake{})](
                        App& app) { app::mark_unread_from(app, id, last); },
          .enabled = channel.last_message_id.has_value()};
}

std::vector<MenuItems> people_items(App& app, const Channel& channel, Vec2 at) {
  const Snowflake id = channel.id;
  const MenuItem call{.label = "Call", .action = [=](App& app) { voice_call::start_call(app, id); }};
  if (channel.type != ChannelType::GroupDm) {
    MenuItems naming;
    if (!channel.recipients.empty())
      naming.push_back({.label = "Profile",
                        .action = wishes::ToggleUserPopout{channel.recipients.front(), {}, at + Vec2{WIDTH, 0}}});
    naming.push_back(call);
    const Snowflake user = channel.recipients.empty() ? Snowflake{} : channel.recipients.front().id;
    if (const char* nickname = friends::nickname_label(app, user))
      naming.push_back({.label = nickname, .action = [=](App& app) { friends::edit_nickname(app, user); }});
    return {std::move(naming), {{.label = "Close DM", .action = [=](App& app) { sidebar::close_dm(app, id); }}}};
  }
  MenuItems invite{call};
  if (channel.recipients.size() < group_dm::MOST_OTHERS)
    invite.push_back({.label = "Invite to Group DM", .action = [=](App& app) { group_dm::open_add_people(app, id); }});
  invite.push_back({.label = "Channel Settings", .action = wishes::OpenChannelSettings{id}});
  return {std::move(invite),
          {{.label = "Leave Group", .action = [=](App& app) { group_dm::ask_to_leave(app, id); }, .danger = true}}};
}

MenuItems items(App& app, Snowflake id, Vec2 at) {
  const store::Store& store = app.store();
  const Channel* channel = store::channel(store, id);
  if (!channel) return {};
  const bool pinned = is_pinned(store, id);
  std::vector<MenuItems> groups{
      {read_item(store, *channel)},
      {{.label = pinned ? "Unpin" : "Pin", .action = [=](App& app) { toggle_pin(app, id); }, .icon = icons::PIN}}};
  for (auto& group : people_items(app, *channel, at)) groups.push_back(std::move(group));
  groups.push_back({context_menu::copy_item("Copy Channel ID", to_string(id), icons::COPY_ID, "Channel ID copied.")});
  return menu::grouped(std::move(groups));
}

}

bool is_pinned(const store::Store& store, Snowflake channel) {
  return store::channel_notifications(store, channel).flags & PINNED;
}

void open(App& app, Snowflake channel, Vec2 at) {
  context_menu::open(app, {.id = "dm_menu", .at = at, .width = WIDTH},
                     [=](App& app) { return items(app, channel, at); });
}

}
