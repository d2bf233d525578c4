#include "discord/api/messages.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/json/reader.h"
#include "discord/api/uploads.h"

namespace discord::http {

using model::Message, model::Snowflake;
using std::chrono::milliseconds, std::chrono::steady_clock;
using namespace std::chrono_literals;

namespace {

constexpr milliseconds LONGEST_EFFORT = 60s, LONGEST_PAUSE = 4s, LONGEST_SILENCE = 10s;

std::string messages_path(Snowflake channel) {
  return fmt::format("/channels/{}/messages", to_string(channel));
}

// Without a word of the service, or with one that says nothing about the message.
bool may_have_arrived(const ApiError& error) {
  return error.status == 0 || error.status >= 500;
}

// None: it isn't there.
net::Task<ApiResult<std::optional<Message>>> find_sent(ApiClient api, Snowflake channel, std::string nonce) {
  Request request;
  request.path = messages_path(channel) + "?limit=50";
  const auto answer = co_await api.execute(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  json::Reader reader(*answer);
  std::optional<Message> found;
  for (json::Items item(reader); item.next();) {
    Message message;
    if (read_leniently(reader, message) && message.nonce == nonce) found = std::move(message);
  }
  if (reader.failed()) co_return failed(reader.error().text);
  co_return found;
}

// Of each group the message that was found; those around it only show the context.
void read_hits(json::Reader& reader, std::vector<Message>& hits) {
  for (json::Items group(reader); group.next();) {
    std::optional<Message> found;
    bool is_hit = false;
    for (json::Items item(reader); item.next();) {
      const bool hit = reader.get<bool>("hit");
      Message message;
      if (!read_leniently(reader, message) || is_hit || (found && !hit)) continue;
      found = std::move(message);
      is_hit = hit;
    }
    if (found) hits.push_back(std::move(*found));
  }
}

// Messages of a list, or of its items' "message".
std::vector<Message> read_pins(json::Reader& reader) {
  std::vector<Message> messages;
  for (json::Items item(reader); item.next();) {
    json::Reader inner = reader;
    Message message;
    if (inner.enter("message") ? read_leniently(inner, message) : read_leniently(reader, message))
      messages.push_back(std::move(message));
  }
  return messages;
}

}

net::Task<ApiResult<Message>> send_message_with_files(ApiClient api, model::OutgoingMessage message,
                                                      steady_clock::time_point written) {
  // Those written after it wait for it.
  Request request{Method::Post, messages_path(message.channel_id), to_json(message),
                  captcha_headers(message.captcha_answer), LONGEST_SILENCE};
  if (!message.attachments.empty()) {
    auto uploaded = co_await upload_attachments(api, message.channel_id, std::move(message.attachments));
    if (!uploaded) co_return std::unexpected(uploaded.error());
    request.body->set("attachments", std::move(*uploaded));
    request.headers.clear();
  }
  milliseconds pause = 250ms;
  auto answer = read_answer<Message>(co_await api.execute(request));
  while (!answer && may_have_arrived(answer.error()) && steady_clock::now() - written < LONGEST_EFFORT) {
    co_await net::sleep(pause);
    pause = std::min(2 * pause, LONGEST_PAUSE);
    auto sent = co_await find_sent(api, message.channel_id, message.nonce);
    if (!sent) continue;  // nobody can tell yet
    if (*sent) co_return std::move(**sent);
    request.body->set("enforce_nonce", true);  // in case the first one is still on its way
    answer = read_answer<Message>(co_await api.execute(request));
  }
  co_return answer;
}

std::string search_query(const model::SearchFilter& filter) {
  std::string query;
  const auto add = [&](std::string_view name, std::string_view value) {
    query += fmt::format("{}={}&", name, percent_encode(value));
  };
  const auto add_all = [&](std::string_view name, const auto& values) {
    for (const auto& value : values) {
      if constexpr (std::is_same_v<std::decay_t<decltype(value)>, Snowflake>)
        add(name, to_string(value));
      else
        add(name, value);
    }
  };
  if (!filter.content.empty()) add("content", filter.content);
  add_all("author_id", filter.author_id);
  add_all("mentions", filter.mentions);
  add_all("has", filter.has);
  add_all("channel_id", filter.channel_id);
  if (filter.max_id) add("max_id", to_string(*filter.max_id));
  if (filter.min_id) add("min_id", to_string(*filter.min_id));
  if (filter.pinned) add("pinned", *filter.pinned ? "true" : "false");
  add_all("author_type", filter.author_type);
  return query + "sort_by=timestamp&sort_order=desc&offset=0";
}

net::Task<ApiResult<SearchPage>> search_messages(ApiClient api, std::optional<Snowflake> guild, Snowflake channel,
                                                 model::SearchFilter filter) {
  Request request;
  request.path = fmt::format("/{}/{}/messages/search?{}", guild ? "guilds" : "channels",
                             to_string(guild.value_or(channel)), search_query(filter));
  const auto answer = co_await api.execute(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  json::Reader reader(*answer);
  SearchPage page{.total = reader.get<uint64_t>("total_results")};
  if (!reader.enter("messages"))
    co_return failed("Discord is still indexing this server's messages. Try again in a few seconds.");
  read_hits(reader, page.hits);
  if (reader.failed()) co_return failed(reader.error().text);
  co_return page;
}

net::Task<ApiResult<std::vector<Message>>> pinned_messages(ApiClient api, Snowflake channel) {
  Request request;
  request.path = fmt::format("/channels/{}/messages/pins?limit=50", to_string(channel));
  const auto answer = co_await api.execute(std::move(request));
  if (answer) {
    json::Reader reader(*answer);
    if (reader.enter("items")) {
      auto messages = read_pins(reader);
      if (!reader.failed()) co_return messages;
    }
  }
  Request older;  // what servers knew before
  older.path = fmt::format("/channels/{}/pins", to_string(channel));
  const auto list = co_await api.execute(std::move(older));
  if (!list) co_return std::unexpected(list.error());
  json::Reader reader(*list);
  auto messages = read_pins(reader);
  if (reader.failed()) co_return failed(reader.error().text);
  co_return messages;
}

net::Task<ApiResult<void>> set_pinned(ApiClient api, Snowflake channel, Snowflake message, bool pinned) {
  const auto answer = co_await api.send(pinned ? Method::Put : Method::Delete,
                                        fmt::format("/channels/{}/pins/{}", to_string(channel), to_string(message)));
  if (!answer) co_return std::unexpected(answer.error());
  co_return ApiResult<void>();
}

}
