#include "app/dispatches/store_dispatches.h"

#include "app/awaited_channels.h"
#include "app/messages/removal.h"
#include "app/navigation.h"
#include "app/people/profiles.h"
#include "base/json/reader.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/presences.h"

namespace app {

void guild_deleted(App& app, json::Reader& data) {
  // An outage: it comes back by itself.
  if (data.get<bool>("unavailable")) return;
  const auto id = data.get<Snowflake>("id");
  if (!id.value) return;
  store::apply_guild_delete(app.store(), id);
  leave_gone_place(app);
}

void channel_deleted(App& app, json::Reader& data) {
  const auto id = data.get<Snowflake>("id");
  if (id.value) remove_channel(app, id);
}

void channel_changed(App& app, json::Reader& data) {
  if (const auto channel = store::apply_channel_update(app.store(), data)) conversation_opened(app, *channel);
}

void recipient_added(App& app, json::Reader& data) {
  store::apply_recipient_change(app.store(), data, true);
}

void recipient_removed(App& app, json::Reader& data) {
  store::apply_recipient_change(app.store(), data, false);
}

void member_changed(App& app, json::Reader& data) {
  const auto guild = data.get<Snowflake>("guild_id");
  if (!guild.value) return;
  json::Reader user = data;
  if (user.enter("user")) profile_changed(app, user.get<Snowflake>("id"));
  store::apply_member_update(app.store(), guild, data);
}

void members_arrived(App& app, json::Reader& data) {
  const auto guild = data.get<Snowflake>("guild_id");
  if (!guild.value || !data.enter("members") || data.next() != json::Kind::List) return;
  for (json::Items item(data); item.next();) {
    json::Reader member = data;  // one that can't be read doesn't end the others
    store::apply_member_update(app.store(), guild, member);
  }
}

void presence_changed(App& app, json::Reader& data) {
  json::Reader user = data;
  // Most presences carry only the id.
  if (user.enter("user") && !user.get<std::string>("username").empty()) profile_changed(app, user.get<Snowflake>("id"));
  store::apply_presence(app.store(), data);
}

void thread_joined(App& app, json::Reader& data) {
  const auto id = data.get<Snowflake>("id");
  if (id.value) store::set_thread_joined(app.store(), id, true);
}

void threads_listed(App& app, json::Reader& data) {
  store::apply_thread_list_sync(app.store(), data);
  leave_gone_place(app);
}

void poll_vote_added(App& app, json::Reader& data) {
  store::apply_poll_vote(app.store(), true, data);
}

void poll_vote_removed(App& app, json::Reader& data) {
  store::apply_poll_vote(app.store(), false, data);
}

}
