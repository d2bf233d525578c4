#include "app/settings/notification_settings.h"

#include <map>
#include <utility>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/remembered_place.h"
#include "app/toasts.h"
#include "backend/events/requests.h"
#include "discord/model/flags.h"
#include "discord/model/type_numbers.h"
#include "store/channels.h"
#include "store/notification_settings.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::model::notification_level::INHERITED;
using routes::ChannelNotificationChanges, routes::GuildNotificationChanges;
using Patch = std::map<Snowflake, GuildNotificationChanges>;

constexpr const char* FAILURE = "Couldn't save the server setting: {e}";

struct Collapsing {
  uint64_t changes = 0;
  double save_at = 0;  // InputState::time; what the last run left unsaved is due at once
};

template <class T> void swap_given(std::optional<T>& change, auto& setting) {
  if (change) change = T(std::exchange(setting, *change));
}

void swap_mute(std::optional<routes::Mute>& mute, auto& settings) {
  if (!mute) return;
  std::swap(mute->muted, settings.muted);
  std::swap(mute->until, settings.muted_until);
}

void swap_channel(store::Store& store, Snowflake guild, Snowflake channel, ChannelNotificationChanges& changes,
                  AsOf as_of) {
  store::ChannelNotifications settings = store::channel_notifications(store, channel);
  swap_mute(changes.mute, settings);
  swap_given(changes.flags, settings.flags);
  swap_given(changes.collapsed, settings.collapsed);
  if (changes.level)
    changes.level =
        std::exchange(settings.level, changes.level == INHERITED ? std::nullopt : changes.level).value_or(INHERITED);
  store::change_channel_notifications(store, guild, channel, std::move(settings), as_of);
}

void swap_guild(store::Store& store, Snowflake guild, GuildNotificationChanges& changes, AsOf as_of) {
  store::GuildNotifications settings = store::guild_notifications(store, guild);
  swap_mute(changes.mute, settings);
  swap_given(changes.level, settings.level);
  swap_given(changes.notify_highlights, settings.notify_highlights);
  swap_given(changes.flags, settings.flags);
  swap_given(changes.suppress_everyone, settings.suppress_everyone);
  swap_given(changes.suppress_roles, settings.suppress_roles);
  swap_given(changes.mute_scheduled_events, settings.mute_scheduled_events);
  swap_given(changes.mobile_push, settings.mobile_push);
  swap_given(changes.hide_muted_channels, settings.hide_muted_channels);
  store::change_guild_notifications(store, guild, std::move(settings), as_of);
  for (auto& [channel, of_channel] : changes.channels) swap_channel(store, guild, channel, of_channel, as_of);
}

Patch put(App& app, Patch patch, AsOf as_of) {
  for (auto& [guild, changes] : patch) swap_guild(app.store(), guild, changes, as_of);
  return patch;
}

// Moves the waiting changes into the patch. The categories of the favourites aren't channels, and stay.
Patch with_collapse_changes(App& app, Patch patch) {
  std::erase_if(app.state<ListMemory>().collapsed, [&](const auto& entry) {
    const auto [category, collapsed] = entry;
    const auto guild = store::guild_of(app.store(), category);
    if (!guild) return false;
    if (store::channel_notifications(app.store(), category).collapsed != collapsed)
      patch[*guild].channels[category].collapsed = collapsed;
    return true;
  });
  return patch;
}

}

void change_server_notifications(App& app, Snowflake guild, const GuildNotificationChanges& changes) {
  if (app.state<Session>().demo) {
    put(app, {{guild, changes}}, AsOf::mine());
    return toast(app, events::DEMO_CHANGES_NOTHING);
  }
  // A thread's settings are kept with its members.
  if (const auto only = changes.channels.begin(); changes.channels.size() == 1)
    if (const store::Channel* channel = store::channel(app.store(), only->first); channel && is_thread(channel->type))
      return change(app, routes::change_thread_notifications(only->first, only->second), Patch{{guild, changes}}, put,
                    FAILURE);
  const Patch patch = with_collapse_changes(app, {{guild, changes}});
  change(app, routes::change_guild_notifications(patch), patch, put, FAILURE);
}

void choose_new_channel(App& app, Snowflake channel) {
  const auto guild = store::guild_of(app.store(), channel);
  if (!guild ||
      !(store::guild_notifications(app.store(), *guild).flags & discord::model::guild_settings_flag::ONLY_OPTED_IN))
    return;
  const auto flags =
      store::channel_notifications(app.store(), channel).flags | discord::model::channel_settings_flag::OPTED_IN;
  change_server_notifications(app, *guild, {.channels = {{channel, {.flags = flags}}}});
}

bool is_collapsed(App& app, Snowflake category) {
  const auto& waiting = app.state<ListMemory>().collapsed;
  const auto change = waiting.find(category);
  return change != waiting.end() ? change->second : store::channel_notifications(app.store(), category).collapsed;
}

void set_collapsed(App& app, Snowflake category, bool collapsed) {
  constexpr double SAVE_AFTER = 15;
  app.state<ListMemory>().collapsed[category] = collapsed;
  app.state<Collapsing>().save_at = app.ctx().input().time + SAVE_AFTER;
  ++app.state<Collapsing>().changes;
}

uint64_t collapse_changes(App& app) {
  return app.state<Collapsing>().changes;
}

void save_collapsed(App& app, toolkit::Context& ctx) {
  const auto& session = app.state<Session>();
  if (session.demo || session.connection != Connection::Connected || app.state<ListMemory>().collapsed.empty()) return;
  if (const double left = app.state<Collapsing>().save_at - ctx.input().time; left > 0)
    return ctx.request_redraw_after(left);
  if (const Patch patch = with_collapse_changes(app, {}); !patch.empty())
    change(app, routes::change_guild_notifications(patch), patch, put, FAILURE);
}

void end_mutes(App& app, toolkit::Context& ctx) {
  store::end_mutes(app.store());
  const auto next = store::next_mute_end(app.store());
  if (next != store::Clock::time_point::max())
    ctx.request_redraw_after(std::chrono::duration<double>(next - store::Clock::now()).count());
}

}
