/*
 * Does the slow half of the message commands: pauses stand for the service's delay, then events
 * carry the answer. A sent message is built, stored and dispatched, then gets a reaction and, for
 * certain words, a reply or a form. A fetched page joins the prepared history with what was said
 * since, and is stored again, so that later edits, pins and replies find its messages. Tasks take
 * their arguments by value because they go on after the caller has returned.
 */
#include "demo/message_tasks.h"

#include "backend/events/media.h"
#include "backend/events/messages.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "demo/data/history.h"
#include "demo/data/messages.h"
#include "demo/form.h"
#include "demo/message_store.h"
#include "demo/picture_size.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"

namespace demo {
namespace {

using namespace std::chrono_literals;
using discord::model::FileUpload, discord::model::OutgoingMessage, discord::model::OutgoingReference;
using json::list, json::object, json::Value;

// Copies only what a forwarded message shows; the author and the id of the original are left out.
Value snapshot_of(const Value& message) {
  return object({{"content", message["content"]},
                 {"attachments", message["attachments"]},
                 {"embeds", message["embeds"]},
                 {"sticker_items", message["sticker_items"]},
                 {"timestamp", message["timestamp"]}});
}

// Replies carry the whole original and get a type of their own, while other references carry a
// snapshot in a list.
void add_reference(const World& world, Value& message, const OutgoingReference& reference) {
  message.set("message_reference", object({{"type", reference.type},
                                           {"message_id", reference.message_id},
                                           {"channel_id", reference.channel_id},
                                           {"guild_id", reference.guild_id}}));
  const bool is_reply = reference.type == reference_type::REPLY;
  if (is_reply) message.set("type", message_type::REPLY);
  const std::optional<Value> original = stored_message(world, reference.message_id);
  // Without a stored original, the message keeps just the ids of its reference.
  if (!original) return;
  if (is_reply)
    message.set("referenced_message", *original);
  else
    message.set("message_snapshots", list({object({{"message", snapshot_of(*original)}})}));
}

// Keeps the files in memory, under addresses of their own.
Value upload_files(World& world, std::string_view nonce, const std::vector<FileUpload>& files) {
  Value attachments = list();
  for (const FileUpload& file : files) {
    const auto loaded = load_bytes(file);
    // A file that can't be loaded is sent as an empty one of size 0, so the message still goes
    // out.
    const auto bytes = loaded ? *loaded : std::make_shared<const std::string>();
    // For nonce 7 and two files called a.png, the first address ends in 7/a.png and the second in
    // 7/1/a.png, as one attachment is already in the list.
    std::string address = fmt::format("bytes://demo-upload/{}/{}", nonce, file.name);
    // Two pasted pictures have the same name.
    if (world.uploads.contains(address))
      address = fmt::format("bytes://demo-upload/{}/{}/{}", nonce, attachments.items().size(), file.name);
    world.uploads.insert_or_assign(address, bytes);
    // Goes out before the message that names this address, since the caller dispatches the message
    // only after all files are done.
    world.events.send(backend::events::BytesServed{address, bytes});
    // Decides whether the file is shown as a picture: without a size, the type, width and height
    // stay default values.
    const std::optional<PictureSize> size = picture_size(*bytes);
    // The count is taken before the push, so ids run from 0 in the order of the files.
    attachments.push(object({{"id", std::to_string(attachments.items().size())},
                             {"filename", file.name},
                             {"size", bytes->size()},
                             {"url", address},
                             {"proxy_url", address},
                             {"content_type", size ? Value("image/png") : Value()},
                             {"width", size ? Value(size->width) : Value()},
                             {"height", size ? Value(size->height) : Value()}}));
  }
  return attachments;
}

// The nonce is returned with the message, so the sender can match it to the one it is waiting for.
Value build_sent_message(World& world, const OutgoingMessage& sent, Snowflake id) {
  Value message = build_message(id, sent.channel_id, ME, sent.content);
  message.set("nonce", sent.nonce);
  if (sent.message_reference) add_reference(world, message, *sent.message_reference);
  if (!sent.attachments.empty()) message.set("attachments", upload_files(world, sent.nonce, sent.attachments));
  return message;
}

net::Task<> answer_ping(WorldRef world, OutgoingMessage sent, Snowflake id) {
  dispatch(*world, "TYPING_START", object({{"channel_id", sent.channel_id}, {"user_id", BOT}}));
  co_await pause(world, 900ms);
  Value answer = build_message(make_id(*world), sent.channel_id, BOT, "pong! 🏓");
  // Built again from the sent text, so the quoted message has the right id but neither nonce nor
  // attachments.
  answer.set("referenced_message", build_message(id, sent.channel_id, ME, sent.content));
  answer.set("type", message_type::REPLY);
  dispatch(*world, "MESSAGE_CREATE", answer);
}

}

net::Task<> send_message_task(WorldRef world, OutgoingMessage sent) {
  co_await pause(world, 120ms);
  const Snowflake id = make_id(*world);
  const Value message = build_sent_message(*world, sent, id);
  // Stored before the event, so that a command sent in response to it finds the message.
  record_message(*world, message);
  dispatch(*world, "MESSAGE_CREATE", message);

  co_await pause(world, 1500ms);
  const Value octopus = object({{"id", nullptr}, {"name", "🐙"}});
  dispatch(*world, "MESSAGE_REACTION_ADD", reaction_data(sent.channel_id, id, PEBBLE, octopus));
  // The whole text must be the word, in either case. The pong comes 120 + 1500 + 900 = 2520 ms
  // after the start of the task.
  if (text::lower(sent.content) == "ping") co_await answer_ping(world, sent, id);
  // Spaces around the word are ignored here, so " Form " opens the form, too.
  if (text::lower(text::trim(sent.content)) == "form")
    dispatch(*world, "INTERACTION_MODAL_CREATE", build_confession_form(sent.channel_id));
}

// Returns one page, newest first. Only the newest page, asked for without a bound, gets the
// messages said since the prepared history ends.
std::vector<discord::model::Message> message_page(World& world, Snowflake channel, std::optional<Snowflake> before) {
  std::vector<Value> page = build_channel_history(channel, before);
  if (!before) {
    // The first message is the newest. Without any history, a default id is the bound.
    const auto newest = page.empty() ? Snowflake{} : *discord::model::id_from(page.front()["id"]);
    const std::vector<Value> said = messages_after(world, channel, newest);
    page.insert(page.begin(), said.begin(), said.end());
  }
  // Has to follow the insertion and precede the loop, which would otherwise store the prepared
  // versions over the edited ones.
  bring_up_to_date(world, page);
  std::vector<discord::model::Message> messages;
  for (const Value& message : page) {
    record_message(world, message);
    // A message that can't be converted is left out of the answer but stays in the store.
    if (auto record = message.as<discord::model::Message>()) messages.push_back(std::move(*record));
  }
  return messages;
}

net::Task<> fetch_messages_task(WorldRef world, commands::FetchMessages asked) {
  co_await pause(world, 150ms);
  auto page = message_page(*world, asked.channel, asked.question.before);
  // For the messages around one, returns all of the channel's older messages, too.
  while (asked.question.around && !page.empty()) {
    // The last message is the oldest so far, so its id is the bound for the next page. Pages are
    // added at the end to keep the order, until one comes back empty.
    const auto older = message_page(*world, asked.channel, page.back().id);
    if (older.empty()) break;
    page.insert(page.end(), older.begin(), older.end());
  }
  // Sent for an empty page, too, with the question, so the receiver can tell which request was
  // answered.
  world->events.send(backend::events::MessagesLoaded{asked.channel, asked.question, std::move(page)});
}

// The same fields serve for adding and for removing a reaction; only the event's name differs.
Value reaction_data(Snowflake channel, Snowflake message, Snowflake user, Value emoji) {
  return object({{"user_id", user},
                 {"channel_id", channel},
                 {"message_id", message},
                 {"guild_id", guild_of(channel)},
                 {"emoji", std::move(emoji)}});
}

}
