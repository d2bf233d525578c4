#include "app/dispatches/messages.h"

#include "app/desktop/notifications.h"
#include "app/member_requests.h"
#include "app/messages/message_copies.h"
#include "app/messages/outbox.h"
#include "app/messages/read_marks.h"
#include "app/messages/removal.h"
#include "app/settings/plugins.h"
#include "base/json/reader.h"
#include "discord/model/flags.h"
#include "store/members.h"
#include "store/messages.h"
#include "store/read_states.h"
#include "store/typing.h"
#include "store/users.h"

namespace app {

using discord::model::Message, store::AsOf;

namespace {

// Somebody has edited the first message of a post. It may not be loaded yet, or an answer with the old text may be on
// its way.
void first_message_updated(App& app, json::Reader& data) {
  Message message;
  if (read_leniently(data, message) && message.author.id.value)
    store::apply_first_message(app.store(), message, AsOf::now());
}

// After two edits in a row, the gateway may report the first one later than the answer to the second.
bool is_outdated(App& app, Snowflake channel, Snowflake id, json::Reader& update) {
  const Message* known = store::message(app.store(), channel, id);
  const auto edited = update.get<std::string>("edited_timestamp");
  return known && !edited.empty() && edited < known->edited_timestamp;
}

}

void message_created(App& app, json::Reader& data) {
  Message message;
  if (!read_leniently(data, message)) return;
  run_message_create_hooks(plugin_host(app), message);
  store::Store& store = app.store();
  const Snowflake id = message.id, channel = message.channel_id, author = message.author.id;

  // In channels that aren't loaded, authors would only pile up. The first message of a post shows on its card.
  const bool is_read = store::history(store, channel) || id == channel;
  if (message.guild_id && message.member && (is_read || store::member(store, message.guild_id, author)))
    store::update_member(store, *message.guild_id, author, *message.member, AsOf::now());
  if (is_read) request_people_in(app, channel, std::span(&message, 1));
  notify_message(app, message);
  const bool is_mention = store::counts_as_mention(store, message);
  const bool is_for_all = !(message.flags & discord::model::message_flag::ONLY_FOR_ME);
  store::clear_typing(store, channel, author, AsOf::now());
  if (store::is_me(store, author)) {
    message_arrived(app, channel, message.nonce, message);
    own_message_told(app, message);
  }
  if (id == channel) store::apply_first_message(store, message, AsOf::now());
  store::apply_message_create(store, std::move(message));
  if (is_for_all) store::set_last_message(store, channel, id, AsOf::now());
  if (is_mention) store::add_mention(store, channel, id, AsOf::now());
}

void message_updated(App& app, json::Reader& data) {
  const auto channel = data.get<Snowflake>("channel_id"), id = data.get<Snowflake>("id");
  if (is_outdated(app, channel, id, data)) return;
  update_copies(app, id, data);
  const Message* old = store::edit_message(app.store(), channel, id, AsOf::now());
  if (!old && id == channel) return first_message_updated(app, data);
  if (!old) return;
  if (!old->webhook_id) store::meet_user(app.store(), data.get<discord::model::User>("author"), AsOf::now());
  Message changed = *old;
  apply_update(changed, data);
  run_message_update_hooks(plugin_host(app), *old, changed);
  store::replace_message(app.store(), std::move(changed), AsOf::now());
}

void message_deleted(App& app, json::Reader& data) {
  remove_message(app, data.get<Snowflake>("channel_id"), data.get<Snowflake>("id"));
}

void messages_deleted(App& app, json::Reader& data) {
  const auto channel = data.get<Snowflake>("channel_id");
  if (!data.enter("ids") || data.next() != json::Kind::List) return;
  for (json::Items item(data); item.next();) {
    json::Reader id = data;
    if (const auto message = discord::model::id_from(id)) remove_message(app, channel, *message);
  }
}

}
