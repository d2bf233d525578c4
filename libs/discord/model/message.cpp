/*
 * Turns JSON into messages and back, and applies partial updates to a message that is already
 * held. A full read goes through the field list, then shortens the text, then fills in a thread's
 * first message. An update touches just the keys it brings and shortens the text again. The same
 * field list serves reading and writing, so a saved message passes through the same steps when it
 * is read back.
 */
#include "discord/model/message.h"

#include <fmt/format.h>

#include "base/json/record.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/shorten.h"
#include "discord/api/server.h"
#include "discord/model/lenient.h"
#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"

namespace discord::model {
namespace {

// The most bytes for all parts of a message, since it is laid out whole. The largest that people can post takes less.
constexpr size_t MOST_ROOM = 512 << 10;

// Text that is much longer than the service allows is shown in part. With its "…" it is still too long, so `is_cut` is
// set again when the message comes back from the disk.
void cut_content(Message& message) {
  constexpr size_t LONGEST = 8000;  // characters, twice what the service takes
  // Counting characters is needed only if the bytes exceed the limit, as no text has more
  // characters than bytes. 3000 characters of three bytes are 9000 bytes, so they are counted and
  // left whole. The flag is assigned either way, so an edit to a short text clears it.
  message.is_cut = message.content.size() > LONGEST && text::length(message.content) > LONGEST;
  if (message.is_cut) message.content = text::shortened(message.content, LONGEST);
}

// Buttons and lists don't work in a copy of a message, since they belong to the original. Links still do.
Component without_controls(Component component) {
  component.disabled = component.style != button_style::LINK;
  // Buttons sit inside rows and containers, so the change has to reach every level.
  for (Component& part : component.components) part = without_controls(std::move(part));
  if (component.accessory)
    component.accessory = std::make_shared<const Component>(without_controls(*component.accessory));
  return component;
}

// A thread that was started from a message begins with a copy of it. The service sends this copy as an empty reply to
// the message.
void show_first_message(Message& starter) {
  // The result keeps the type THREAD_STARTER but has no referenced message, so it passes here
  // unchanged when it is read again.
  if (starter.type != message_type::THREAD_STARTER || !starter.referenced_message) return;
  // Author, text and attachments come from the original. What identifies this message or belongs
  // to it, such as id, channel, flags and reactions, is put back below, so that actions on it
  // reach the thread's message and not the original.
  Message copy = *starter.referenced_message;
  copy.id = starter.id;
  copy.channel_id = starter.channel_id;
  copy.guild_id = starter.guild_id;
  copy.type = starter.type;
  copy.nonce = std::move(starter.nonce);
  copy.flags = starter.flags;
  copy.reactions = std::move(starter.reactions);
  copy.pinned = starter.pinned;
  // Otherwise the copy would show the reply or the thread that belongs to the original.
  copy.referenced_message = nullptr;
  copy.thread = nullptr;
  for (Component& component : copy.components) component = without_controls(std::move(component));
  // This must come last: it replaces the starter, which until then holds the referenced message
  // and the values still to be taken over.
  starter = std::move(copy);
}

// The nonce comes as a text or a number. It is kept as a text, so that my own message is found by comparing texts.
bool read_nonce(json::Reader& reader, Message& message) {
  const json::Value nonce = reader.value();
  message.nonce = nonce.text();
  // A number replaces the text: 123 becomes "123", the same as if it had come in quotes.
  if (const auto number = nonce.integer()) message.nonce = std::to_string(*number);
  return !reader.failed();
}

void write_nonce(json::Writer& writer, const Message& message) {
  // An empty nonce means there is none, so null is written and not "".
  if (message.nonce.empty()) return writer.null();
  write(writer, message.nonce);
}

}

constexpr json::Fields partial_member_fields{
    json::nullable<&PartialMember::nick>("nick"),
    json::field<&PartialMember::roles>("roles"),
    json::field<&PartialMember::display_name_styles>("display_name_styles"),
};

constexpr json::Fields message_call_fields{
    json::field<&MessageCall::participants>("participants"),
    json::nullable<&MessageCall::ended_timestamp>("ended_timestamp"),
};

constexpr json::Fields incoming_reference_fields{
    json::field<&IncomingReference::type>("type"),
    json::field<&IncomingReference::message_id>("message_id"),
    json::field<&IncomingReference::channel_id>("channel_id"),
    json::field<&IncomingReference::guild_id>("guild_id"),
};

constexpr json::Fields interaction_metadata_fields{
    json::field<&InteractionMetadata::type>("type"),
    json::nullable<&InteractionMetadata::name>("name"),
    json::field<&InteractionMetadata::user>("user"),
};

constexpr json::Fields message_snapshot_fields{json::field<&MessageSnapshot::message>("message")};

// is_cut has no entry here, so it isn't saved. Reading works it out again from the length of the
// content.
constexpr json::Fields message_fields{
    json::field<&Message::id>("id"),
    json::field<&Message::channel_id>("channel_id"),
    json::field<&Message::guild_id>("guild_id"),
    json::field<&Message::author>("author"),
    json::field<&Message::member>("member"),
    json::field<&Message::content>("content"),
    json::field<&Message::call>("call"),
    json::field<&Message::timestamp>("timestamp"),
    json::nullable<&Message::edited_timestamp>("edited_timestamp"),
    json::field<&Message::attachments>("attachments"),
    json::field<&Message::embeds>("embeds"),
    json::field<&Message::mentions>("mentions"),
    json::field<&Message::mention_roles>("mention_roles"),
    json::field<&Message::mention_everyone>("mention_everyone"),
    json::field<&Message::referenced_message>("referenced_message"),
    json::field<&Message::type>("type"),
    json::Field<Message>{"nonce", read_nonce, write_nonce},
    json::field<&Message::sticker_items>("sticker_items"),
    json::field<&Message::reactions>("reactions"),
    json::field<&Message::pinned>("pinned"),
    json::field<&Message::message_reference>("message_reference"),
    json::field<&Message::message_snapshots>("message_snapshots"),
    json::field<&Message::components>("components"),
    json::field<&Message::application_id>("application_id"),
    json::field<&Message::webhook_id>("webhook_id"),
    json::field<&Message::flags>("flags"),
    json::field<&Message::interaction_metadata>("interaction_metadata"),
    json::field<&Message::poll>("poll"),
    json::field<&Message::thread>("thread"),
};

bool read_leniently(json::Reader& reader, Message& message) {
  // Works on a copy of the reader, so after a failure the caller's reader is still at this value
  // and a loop over a list can go on. The message may be half filled by then and must be dropped.
  json::Reader ahead = json::lenient(reader);
  // An id of 0 means that the key was missing or unreadable. Without its id a message couldn't be
  // found again, so it is refused even though the rest was read.
  if (!read(ahead, message) || !message.id.value || !message.author.id.value) {
    log::warn("discord::model", "left out a message whose id or author can't be read");
    return false;
  }
  reader = std::move(ahead);
  return true;
}

void apply_update(Message& message, json::Reader& reader) {
  // Held until the end, so that the limit covers all the parts together and not each one alone.
  const json::Room room(reader, MOST_ROOM);
  for (json::Members member(reader); member.next();) {
    // A key that is absent leaves its member as it was, and so does a value that can't be read. A
    // null resets the member: "edited_timestamp": null clears the time.
    if (member.key == "call") take(reader, message.call);
    if (member.key == "content") take(reader, message.content);
    if (member.key == "edited_timestamp") take(reader, message.edited_timestamp);
    if (member.key == "attachments") take(reader, message.attachments);
    if (member.key == "embeds") take(reader, message.embeds);
    if (member.key == "pinned") take(reader, message.pinned);
    if (member.key == "components") take(reader, message.components);
    if (member.key == "flags") take(reader, message.flags);
    if (member.key == "mentions") take(reader, message.mentions);
    // The news is merged into the poll that the message has, not put in its place. Without a poll
    // there is nothing to merge into, and the key is skipped.
    if (Poll told; member.key == "poll" && message.poll && take(reader, told)) apply_update(*message.poll, told);
  }
  // The content may be new, so it is measured again. If it wasn't in the update, an earlier cut is
  // still too long and stays marked.
  cut_content(message);
}

std::string web_link(const Message& message) {
  // Messages outside a guild have "@me" in its place: channel 5 and message 9 give
  // "/channels/@me/5/9".
  const std::string guild = message.guild_id ? to_string(*message.guild_id) : "@me";
  return fmt::format("{}/channels/{}/{}/{}", server::base_url(), guild, message.channel_id.value, message.id.value);
}

const json::Table PartialMember::table = json::table<partial_member_fields>;
const json::Table MessageCall::table = json::table<message_call_fields>;
const json::Table IncomingReference::table = json::table<incoming_reference_fields>;
const json::Table InteractionMetadata::table = json::table<interaction_metadata_fields>;

bool read(json::Reader& reader, Message& message) {
  const json::Room room(reader, MOST_ROOM);
  if (!message_fields.read(reader, message, "Message")) return false;
  // Done before the starter is replaced. The copy then brings its own content and is_cut, which
  // stay a pair.
  cut_content(message);
  show_first_message(message);
  return true;
}

void write(json::Writer& writer, const Message& message) {
  message_fields.write(writer, message);
}

bool read(json::Reader& reader, MessageSnapshot& snapshot) {
  if (!message_snapshot_fields.read(reader, snapshot, "MessageSnapshot")) return false;
  // A snapshot is a copy too, so its buttons are switched off as in a thread's first message.
  for (Component& component : snapshot.message.components) component = without_controls(std::move(component));
  return true;
}

void write(json::Writer& writer, const MessageSnapshot& snapshot) {
  message_snapshot_fields.write(writer, snapshot);
}

}
