/*
 * Chooses the sentence that stands for a message about an event, and fills in who caused it. The
 * message's type is looked up in a table; its content, mentions and flags then decide whether a
 * sentence is needed at all and whether a more fitting one replaces it. No result means that the
 * caller has to show the message in another way.
 */
#include "text/format/system_messages.h"

#include <algorithm>

#include "discord/model/flags.h"
#include "discord/model/message_type.h"
#include "text/i18n.h"

namespace format {
namespace {

namespace message_type = discord::model::message_type;

struct Event {
  uint8_t type;
  const char* sentence;  // null: the chat draws one with further gaps
};

// Serves both the table's entries marked with it and types that the table lacks.
constexpr const char* UNKNOWN = "{who} did something TalVerno can't display yet.";

constexpr Event EVENTS[] = {
    {message_type::RECIPIENT_ADDED, "{who} added someone to the group."},
    {message_type::RECIPIENT_REMOVED, "{who} removed someone from the group."},
    {message_type::CALL, "{who} started a call."},
    {message_type::NAME_CHANGED, "{who} changed the channel name."},
    {message_type::ICON_CHANGED, "{who} changed the channel icon."},
    {message_type::PIN, "{who} pinned a message to this channel."},
    {message_type::JOINED, "{who} joined the server. Say hi! 👋"},
    {message_type::BOOSTED, "{who} boosted the server! 🚀"},
    {message_type::BOOSTED_TO_LEVEL_1, "{who} boosted the server! 🚀"},
    {message_type::BOOSTED_TO_LEVEL_2, "{who} boosted the server! 🚀"},
    {message_type::BOOSTED_TO_LEVEL_3, "{who} boosted the server! 🚀"},
    {message_type::CHANNEL_FOLLOWED, UNKNOWN},  // in these, the message's content is a part of the sentence
    {message_type::STAGE_STARTED, UNKNOWN},
    {message_type::STAGE_ENDED, UNKNOWN},
    {message_type::STAGE_TOPIC, UNKNOWN},
    {message_type::SECURITY_ACTIONS, UNKNOWN},
    {message_type::JOIN_APPROVED, UNKNOWN},
    {message_type::JOIN_REJECTED, UNKNOWN},
    {message_type::JOIN_WITHDRAWN, UNKNOWN},
    {message_type::THREAD_STARTED, nullptr},
    {message_type::THREAD_STARTER, nullptr},
    {message_type::POLL_RESULT, nullptr},
    {message_type::FRIEND_ACCEPTED, nullptr},
};

// True: the author left by themselves. Somebody who was removed is mentioned by the author.
bool has_left(const discord::model::Message& message) {
  return std::ranges::count(message.mentions, message.author.id, &discord::model::User::id) > 0;
}

// A message that is pending or has failed doesn't count as empty, so a blank one of a type that
// people write isn't taken for an unknown event.
bool is_empty(const discord::model::Message& message) {
  return message.content.empty() && message.attachments.empty() && message.embeds.empty() &&
         message.components.empty() && message.sticker_items.empty() && !message.poll &&
         message.message_snapshots.empty() && !message.pending && !message.failed;
}

}

std::optional<std::string> system_message_text(const discord::model::Message& message, std::string_view who) {
  // Must come before the search: this type has a null sentence in the table, so the deleted
  // original would otherwise give no text.
  if (message.type == message_type::THREAD_STARTER && is_empty(message))
    return std::string(i18n::translate("Original message was deleted"));
  const auto* const event = std::ranges::find(EVENTS, message.type, &Event::type);
  const bool is_known = event != std::end(EVENTS);
  // For types that people write, an attachment, sticker or poll is enough to show the message as
  // it is. For the others only text counts, so an unlisted event with nothing but an embed still
  // gets the sentence for unknown ones.
  const bool has_words =
      message_type::is_written_by_people(message.type) ? !is_empty(message) : !message.content.empty();
  // For a listed type the table alone decides, and content doesn't suppress the sentence.
  if (is_known ? !event->sentence : has_words) return {};
  const char* sentence = is_known ? event->sentence : UNKNOWN;
  if (message.type == message_type::RECIPIENT_REMOVED && has_left(message)) sentence = "{who} left the group.";
  // Comes last, since it replaces whatever was chosen before. An empty reply of an unlisted type
  // gets here with UNKNOWN; one that has words has already returned.
  if (message.flags & discord::model::message_flag::LOADING) sentence = "{who} is thinking…";
  return i18n::translate_format(sentence, {{"who", who}});
}

}
