#include "discord/api/messages.h"

#include <algorithm>
#include <chrono>

#include "base/json/reader.h"
#include "discord/api/send_route.h"
#include "discord/api/service_clock.h"
#include "discord/api/uploads.h"
#include "discord/routes/messages.h"

namespace discord::http {

using model::Message, model::Snowflake;
using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds LONGEST_SILENCE = 10s;

// Any 2xx means sent, whatever the body says.
net::Task<ApiResult<Message>> post(ApiClient api, Request request) {
  const auto answer = co_await api.execute(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  co_return read_answer<Message>(answer).value_or(Message{});
}

// Every message that was sent until now gets a smaller id, even if the line delays it.
Snowflake end_of_doubt() {
  return model::snowflake_at(int64_t(service_now_ms()) + 10min / 1ms);
}

// Looks for the sent message among those after `after`, up to the page that reaches `end`. None: it isn't there.
net::Task<ApiResult<std::optional<Message>>>
find_sent(ApiClient api, std::shared_ptr<const model::OutgoingMessage> sent, Snowflake& after, Snowflake end) {
  constexpr size_t PAGE = 50;
  while (true) {
    Request request = request_of(routes::messages(sent->channel_id, {.after = after}));
    request.time_limit = LONGEST_SILENCE;
    const auto answer = co_await api.execute(std::move(request));
    if (!answer) co_return std::unexpected(answer.error());
    json::Reader reader = json::lenient(*answer);
    const Snowflake before = after;
    size_t count = 0;
    for (json::Items item(reader); item.next(); ++count) {
      Message message;
      if (!read_leniently(reader, message)) continue;
      if (message.author.id == sent->author && is_copy(message, *sent)) co_return std::move(message);
      after = std::max(after, message.id);
    }
    if (reader.failed()) co_return failed(reader.error());
    if (count < PAGE || after == before || after > end) co_return std::nullopt;
  }
}

}

net::Task<ApiResult<Message>> send_message_with_files(ApiClient api,
                                                      std::shared_ptr<const model::OutgoingMessage> message,
                                                      Snowflake& arrived, Again again) {
  Request request = request_of(routes::send_message(*message));
  request.time_limit = LONGEST_SILENCE;      // the messages written after it wait for it
  request.body->set("enforce_nonce", true);  // a request that the line held back may arrive after its repetition
  if (!message->attachments.empty()) {
    auto uploaded = co_await upload_attachments(api, message->channel_id, message->attachments, again);
    if (!uploaded) co_return std::unexpected(uploaded.error());
    request.body->set("attachments", std::move(*uploaded));
  }
  request.latest_body = [&] {
    request.body->set("content", message->content);
    return *request.body;
  };
  Snowflake read_to = std::max(last_before(*message), arrived);
  auto answer = co_await post(api, request);
  Snowflake end = end_of_doubt();
  while (!answer && answer.error().leaves_open() && co_await again(answer.error())) {
    auto sent = co_await find_sent(api, message, read_to, end);
    if (sent && *sent) {
      answer = std::move(**sent);
      break;
    }
    if (!sent && sent.error().leaves_open()) {
      answer = std::unexpected(sent.error());
      continue;
    }
    answer = co_await post(api, request);
    end = end_of_doubt();
  }
  if (answer) arrived = std::max(arrived, answer->id);
  co_return answer;
}

}
