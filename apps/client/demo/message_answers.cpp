/*
 * Turns each message command into changes of the demo world and into the events a client would get
 * for them. Fetching and sending take time and are spawned as tasks; the others run to their end
 * before they return. Changes go through the message store first, then out by dispatch, so that a
 * page fetched after the event already shows them.
 */
#include "demo/message_answers.h"

#include "backend/events/media.h"
#include "backend/events/messages.h"
#include "base/json/reader.h"
#include "demo/message_store.h"
#include "demo/message_tasks.h"
#include "text/format/local_time.h"

namespace demo {

using json::object, json::Value;

// Returns at once. The task has its own WorldRef, so it doesn't depend on the caller's reference
// after its first pause.
void fetch_messages(const WorldRef& world, commands::FetchMessages&& asked) {
  net::spawn(fetch_messages_task(world, std::move(asked)));
}

void send_message(const WorldRef& world, commands::SendMessage&& sent) {
  net::spawn(send_message_task(world, std::move(sent.message)));
}

// A message that isn't stored gets no new version, but the event and the EditDone answer still go
// out.
void edit_message(const WorldRef& world, commands::EditMessage&& edit) {
  const std::string edited_at = format::timestamp_of(now_ms());
  if (auto message = stored_message(*world, edit.message)) {
    // Copies the text, because the event below needs it too and is the one that moves it away.
    message->set("content", edit.content);
    message->set("edited_timestamp", edited_at);
    record_message(*world, *message);
  }
  dispatch(*world, "MESSAGE_UPDATE",
           object({{"id", edit.message},
                   {"channel_id", edit.channel},
                   {"guild_id", guild_of(edit.channel)},
                   {"content", std::move(edit.content)},
                   {"edited_timestamp", edited_at}}));
  world->events.send(backend::events::EditDone{edit.message});
}

// The first event holds only the changed field, next to the ids needed to find the message.
void pin_message(World& world, Snowflake channel, Snowflake message, bool pinned) {
  set_message_pinned(world, channel, message, pinned);
  dispatch(world, "MESSAGE_UPDATE", object({{"id", message}, {"channel_id", channel}, {"pinned", pinned}}));
  dispatch(world, "CHANNEL_PINS_UPDATE",
           object({{"channel_id", channel}, {"last_pin_timestamp", format::timestamp_of(now_ms())}}));
}

void delete_message(World& world, Snowflake channel, Snowflake message) {
  forget_message(world, channel, message);
  dispatch(world, "MESSAGE_DELETE",
           object({{"id", message}, {"channel_id", channel}, {"guild_id", guild_of(channel)}}));
}

// Reactions exist only as events: nothing is written to the store.
void set_my_reaction(World& world, Snowflake channel, Snowflake message, Value emoji, bool reacts) {
  dispatch(world, reacts ? "MESSAGE_REACTION_ADD" : "MESSAGE_REACTION_REMOVE",
           reaction_data(channel, message, ME, std::move(emoji)));
}

void fetch_sound(const WorldRef& world, commands::FetchSound&& asked) {
  // Starts out as a failure, which stays if no upload has this address. The address is moved here,
  // so the lookup has to use the answer's copy.
  backend::events::SoundFetched answer{std::move(asked.address), std::unexpected(base::Error{"file not found"})};
  if (const auto found = world->uploads.find(answer.address); found != world->uploads.end())
    answer.bytes = found->second;
  world->events.send(std::move(answer));
}

}
