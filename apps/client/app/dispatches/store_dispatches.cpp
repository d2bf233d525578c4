#include "app/dispatches/store_dispatches.h"

#include <algorithm>

#include "app/awaited_channels.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "app/people/member_list_subscription.h"
#include "app/people/profiles.h"
#include "app/wishes/calls.h"
#include "base/json/reader.h"
#include "discord/api/service_clock.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/payload.h"
#include "store/presences.h"

namespace app {

using store::AsOf;

void guild_created(App& app, json::Reader& data) {
  const auto id = data.get<Snowflake>("id");
  // An outage: the dispatch says nothing else about the server, which comes back by itself.
  if (data.get<bool>("unavailable") && store::guild(app.store(), id)) return;
  store::apply_guild_create(app.store(), data, AsOf::now());
  // After an outage the service may have forgotten who looks at its members.
  if (const auto open = place(app).channel; open && store::guild_of(app.store(), *open) == id)
    subscribe_member_list(app, *open);
}

void guild_deleted(App& app, json::Reader& data) {
  if (data.get<bool>("unavailable")) return;
  const auto id = data.get<Snowflake>("id");
  if (!id.value) return;
  store::apply_guild_delete(app.store(), id, AsOf::now());
  app.later(wishes::LeaveCall{id});
  leave_gone_place(app);
}

void channel_deleted(App& app, json::Reader& data) {
  const auto id = data.get<Snowflake>("id");
  if (id.value) remove_channel(app, id, AsOf::now());
}

void channel_changed(App& app, json::Reader& data, AsOf as_of) {
  if (const auto channel = store::apply_channel_update(app.store(), data, as_of)) conversation_opened(app, *channel);
}

void member_changed(App& app, json::Reader& data, AsOf as_of) {
  const auto guild = data.get<Snowflake>("guild_id");
  if (!guild.value) return;
  json::Reader user = data;
  if (user.enter("user")) profile_changed(app, user.get<Snowflake>("id"));
  store::apply_member_update(app.store(), guild, data, as_of);
}

// The service doesn't name the messages that went with a ban.
void member_banned(App& app, json::Reader& data) {
  const auto user = data.get<discord::model::User>("user");
  constexpr int64_t WEEK = 7 * 24 * 3600;  // the most that a ban deletes
  const int64_t seconds = std::min(data.get<int64_t>("delete_message_secs"), WEEK);
  const auto guild = data.get<Snowflake>("guild_id");
  if (seconds <= 0 || !user.id.value) return;
  const Snowflake since = discord::model::snowflake_at(discord::http::service_now_ms() - seconds * 1000);
  std::vector<std::pair<Snowflake, Snowflake>> gone;  // channel, message
  for (const auto& [id, channel] : app.store()->channels) {
    const store::HistoryState* history = channel.guild_id == guild ? store::history(app.store(), id) : nullptr;
    if (!history) continue;
    for (const store::Message& message : history->messages)
      if (message.author.id == user.id && !message.webhook_id && message.id > since) gone.emplace_back(id, message.id);
  }
  for (const auto& [channel, message] : gone) remove_message(app, channel, message);
}

void members_arrived(App& app, json::Reader& data) {
  const auto guild = data.get<Snowflake>("guild_id");
  for (const Snowflake gone : data.get<std::vector<Snowflake>>("not_found"))
    store::remove_member(app.store(), guild, gone, AsOf::now());
  store::for_each(store::part(data, "presences"),
                  [&](json::Reader& presence) { store::apply_guild_presence(app.store(), presence, AsOf::now()); });
  if (!guild.value || !data.enter("members") || data.next() != json::Kind::List) return;
  for (json::Items item(data); item.next();) {
    json::Reader member = data;  // one that can't be read doesn't end the others
    store::apply_member_update(app.store(), guild, member, AsOf::now());
  }
}

void presence_changed(App& app, json::Reader& data) {
  json::Reader user = data;
  // Most presences carry only the id.
  if (user.enter("user") && !user.get<std::string>("username").empty()) profile_changed(app, user.get<Snowflake>("id"));
  store::apply_presence(app.store(), data, AsOf::now());
}

void threads_listed(App& app, json::Reader& data) {
  const auto shown = thread_on_show(app);  // not listed if it was archived meanwhile
  store::apply_thread_list_sync(app.store(), data, AsOf::now());
  if (shown) reopen_thread(app, *shown);
  leave_gone_place(app);
}

}
