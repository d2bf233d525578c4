#include "discord/model/outgoing_message.h"

#include <algorithm>

#include "base/json/value.h"
#include "base/text/characters.h"
#include "discord/model/message.h"

namespace discord::model {

json::Value to_json(const OutgoingMessage& message) {
  json::Value body = json::object({{"content", message.content}, {"nonce", message.nonce}, {"tts", message.tts}});
  if (message.flags) body.set("flags", message.flags);
  if (const auto& reference = message.message_reference) {
    json::Value pointed = json::object({{"message_id", reference->message_id}, {"channel_id", reference->channel_id}});
    if (reference->guild_id) pointed.set("guild_id", *reference->guild_id);
    if (reference->type)
      pointed.set("type", reference->type);
    else
      pointed.set("fail_if_not_exists", false);  // if the message was deleted, the reply is sent as a plain message
    body.set("message_reference", std::move(pointed));
  }
  if (const auto& allowed = message.allowed_mentions)
    body.set("allowed_mentions", json::object({{"parse", allowed->parse}, {"replied_user", allowed->replied_user}}));
  return body;
}

Snowflake last_before(const OutgoingMessage& sent) {
  constexpr int64_t MOST_WRONG_MS = 600'000;  // how wrong the clock may be that made the nonce
  const int64_t written_ms = created_ms(id_from(sent.nonce).value_or(Snowflake{}));
  return std::max(sent.newest_before, snowflake_at(written_ms - MOST_WRONG_MS));
}

bool is_copy(const Message& message, const OutgoingMessage& sent) {
  if (!message.nonce.empty()) return message.nonce == sent.nonce;
  return message.id > last_before(sent) && text::trim(message.content) == text::trim(sent.content) &&
         std::ranges::equal(message.attachments, sent.attachments, {}, &Attachment::size, size_of);
}

}
