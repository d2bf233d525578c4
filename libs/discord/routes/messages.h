#pragma once

#include <cstdint>
#include <vector>

#include "discord/model/message_list.h"
#include "discord/model/outgoing_message.h"
#include "discord/model/page_question.h"
#include "discord/model/search_filter.h"
#include "discord/routes/route.h"

namespace discord::routes {

Route<json::Value> messages(Snowflake channel, const PageQuestion& = {});
Route<MessageList> mentions();
Route<FoundMessages> search_messages(std::optional<Snowflake> guild, Snowflake channel, const SearchFilter& filter);
Route<MessageList> pins(Snowflake channel);
Route<MessageList> legacy_pins(Snowflake channel);  // for servers that don't know the route above

Route<json::Value> send_message(const OutgoingMessage& message);  // without its files
Route<> send_sticker(const OutgoingMessage& message, Snowflake sticker);
Route<> schedule_message(const OutgoingMessage&, std::string_view timestamp);  // its text and flags alone
Route<> wave(Snowflake channel);
Route<> typing(Snowflake channel);
Route<json::Value> upload_slots(Snowflake channel, const json::Value& files);  // the addresses for uploads
// {"refreshed_urls": [{"original", "refreshed"}]}, for up to 50 addresses.
Route<json::Value> refresh_attachments(const std::vector<std::string>& addresses);

Route<> edit_message(Snowflake channel, Snowflake message, std::string_view content);
Route<> set_message_flags(Snowflake channel, Snowflake message, uint64_t flags);
Route<> delete_message(Snowflake channel, Snowflake message);
Route<> set_pinned(Snowflake channel, Snowflake message, bool pinned);
Route<> vote(Snowflake channel, Snowflake message, const std::vector<uint32_t>& answers);

}
