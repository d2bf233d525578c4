#include "discord/routes/messages.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<json::Value> messages(Snowflake channel, const PageQuestion& question) {
  return {Get, path("/channels/{}/messages?limit={}&before={}&after={}&around={}", channel, question.around ? 100 : 50,
                    question.before, question.after, question.around)};
}

Route<MessageList> mentions() {
  return {Get, path("/users/@me/mentions?limit=25&roles=true&everyone=true")};
}

// The service includes age-restricted channels only if asked to, and then only if the account may see them.
Route<FoundMessages> search_messages(std::optional<Snowflake> guild, Snowflake channel, const SearchFilter& filter) {
  const auto content = filter.content.empty() ? std::nullopt : std::optional(filter.content);
  return {Get,
          path("/{}/{}/messages/search?content={}&author_id={}&mentions={}&has={}&channel_id={}&max_id={}&min_id={}"
               "&pinned={}&author_type={}&sort_by=timestamp&sort_order=desc&offset=0&include_nsfw=true",
               Escaped{guild ? "guilds" : "channels"}, guild.value_or(channel), content, filter.author_id,
               filter.mentions, filter.has, filter.channel_id, filter.max_id, filter.min_id, filter.pinned,
               filter.author_type)};
}

Route<MessageList> pins(Snowflake channel) {
  return {Get, path("/channels/{}/messages/pins?limit=50", channel)};
}

Route<MessageList> legacy_pins(Snowflake channel) {
  return {Get, path("/channels/{}/pins", channel)};
}

Route<json::Value> send_message(const OutgoingMessage& message) {
  return {Post, path("/channels/{}/messages", message.channel_id), to_json(message)};
}

Route<> send_sticker(const OutgoingMessage& message, Snowflake sticker) {
  Value body = to_json(message);
  body.remove("tts");
  body.set("sticker_ids", list({sticker}));
  return {Post, path("/channels/{}/messages", message.channel_id), std::move(body)};
}

Route<> schedule_message(const OutgoingMessage& message, std::string_view timestamp) {
  return {Post, path("/users/@me/scheduled-messages"),
          object({{"channel_id", message.channel_id},
                  {"content", message.content},
                  {"scheduled_timestamp", timestamp},
                  {"flags", message.flags},
                  {"attachments", list()}})};
}

Route<> wave(Snowflake channel) {
  constexpr Snowflake WAVING_STICKER{749054660769218631};
  return {Post, path("/channels/{}/greet", channel), object({{"sticker_ids", list({WAVING_STICKER})}})};
}

Route<> typing(Snowflake channel) {
  return {Post, path("/channels/{}/typing", channel)};
}

Route<json::Value> upload_slots(Snowflake channel, const json::Value& files) {
  return {Post, path("/channels/{}/attachments", channel), object({{"files", files}})};
}

Route<json::Value> refresh_attachments(const std::vector<std::string>& addresses) {
  return {Post, path("/attachments/refresh-urls"), object({{"attachment_urls", addresses}})};
}

Route<> edit_message(Snowflake channel, Snowflake message, std::string_view content) {
  return in_open_thread(
      channel, Route<>(Patch, path("/channels/{}/messages/{}", channel, message), one_field("content", content)));
}

Route<> set_message_flags(Snowflake channel, Snowflake message, uint64_t flags) {
  return in_open_thread(channel,
                        Route<>(Patch, path("/channels/{}/messages/{}", channel, message), one_field("flags", flags)));
}

Route<> delete_message(Snowflake channel, Snowflake message) {
  return {Delete, path("/channels/{}/messages/{}", channel, message)};
}

Route<> set_pinned(Snowflake channel, Snowflake message, bool pinned) {
  return {pinned ? Put : Delete, path("/channels/{}/pins/{}", channel, message)};
}

Route<> vote(Snowflake channel, Snowflake message, const std::vector<uint32_t>& answers) {
  Value ids = list();
  for (const uint32_t answer : answers) ids.push(std::to_string(answer));
  return in_open_thread(channel, Route<>(Put, path("/channels/{}/polls/{}/answers/@me", channel, message),
                                         object({{"answer_ids", ids}})));
}

}
