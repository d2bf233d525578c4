#include "text/format/system_messages.h"

#include <algorithm>

#include "discord/model/message_type.h"
#include "text/i18n.h"

namespace format {
namespace {

namespace message_type = discord::model::message_type;

struct Event {
  uint8_t type;
  const char* sentence;  // none: one with gaps of its own
};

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
    {message_type::THREAD_STARTED, nullptr},
    {message_type::THREAD_STARTER, nullptr},
    {message_type::POLL_RESULT, nullptr},
    {message_type::FRIEND_ACCEPTED, nullptr},
};

// Who was taken out stands in the mentions.
bool has_left(const discord::model::Message& message) {
  return std::ranges::count(message.mentions, message.author.id, &discord::model::User::id) > 0;
}

// The message with which a thread began, after its deletion.
bool is_lost_beginning(const discord::model::Message& message) {
  return message.type == message_type::THREAD_STARTER && message.content.empty() && message.attachments.empty() &&
         message.embeds.empty() && message.components.empty() && message.sticker_items.empty() && !message.poll &&
         message.message_snapshots.empty();
}

}

std::optional<std::string> system_message_text(const discord::model::Message& message, std::string_view who) {
  if (message_type::is_written_by_people(message.type)) return {};
  if (is_lost_beginning(message)) return std::string(i18n::translate("Original message was deleted"));
  const auto* const event = std::ranges::find(EVENTS, message.type, &Event::type);
  const bool is_known = event != std::end(EVENTS);
  if (is_known ? !event->sentence : !message.content.empty()) return {};
  const char* sentence = is_known ? event->sentence : "{who} did something TalVerno can't display yet.";
  if (message.type == message_type::RECIPIENT_REMOVED && has_left(message)) sentence = "{who} left the group.";
  return i18n::translate_format(sentence, {{"who", who}});
}

}
