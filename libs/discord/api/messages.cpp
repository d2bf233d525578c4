#include "discord/api/messages.h"

#include <algorithm>

#include "base/json/reader.h"
#include "discord/api/send_route.h"
#include "discord/api/uploads.h"
#include "discord/routes/messages.h"

namespace discord::http {

using model::Message, model::Snowflake;
using std::chrono::milliseconds, std::chrono::steady_clock;
using namespace std::chrono_literals;

namespace {

constexpr milliseconds LONGEST_EFFORT = 60s, LONGEST_PAUSE = 4s, LONGEST_SILENCE = 10s;

// Any 2xx means sent, whatever the body says.
net::Task<ApiResult<Message>> post(ApiClient api, Request request) {
  const auto answer = co_await api.execute(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  co_return read_answer<Message>(answer).value_or(Message{});
}

// None: it isn't there.
net::Task<ApiResult<std::optional<Message>>> find_sent(ApiClient api, Snowflake channel, std::string nonce) {
  Request request = request_of(routes::messages(channel));
  request.time_limit = LONGEST_SILENCE;
  const auto answer = co_await api.execute(std::move(request));
  if (!answer) co_return std::unexpected(answer.error());
  json::Reader reader = json::lenient(*answer);
  std::optional<Message> found;
  for (json::Items item(reader); item.next();) {
    Message message;
    if (read_leniently(reader, message) && message.nonce == nonce) found = std::move(message);
  }
  if (reader.failed()) co_return failed(reader.error());
  co_return found;
}

}

net::Task<ApiResult<Message>> send_message_with_files(ApiClient api, model::OutgoingMessage message,
                                                      steady_clock::time_point written) {
  Request request = request_of(routes::send_message(message), captcha_headers(message.captcha_answer));
  request.time_limit = LONGEST_SILENCE;  // the messages written after it wait for it
  if (!message.attachments.empty()) {
    auto uploaded = co_await upload_attachments(api, message.channel_id, std::move(message.attachments));
    if (!uploaded) co_return std::unexpected(uploaded.error());
    request.body->set("attachments", std::move(*uploaded));
    request.headers.clear();
    written = steady_clock::now();  // the upload's time isn't the message's
  }
  milliseconds pause = 250ms;
  auto answer = co_await post(api, request);
  while (!answer && answer.error().leaves_open()) {
    // Then it only looks, once more: the machine may have slept since the answer was lost.
    const bool is_late = steady_clock::now() - written >= LONGEST_EFFORT;
    co_await net::sleep(is_late ? LONGEST_PAUSE : pause);
    pause = std::min(2 * pause, LONGEST_PAUSE);
    auto sent = co_await find_sent(api, message.channel_id, message.nonce);
    if (sent && *sent) co_return std::move(**sent);
    if (is_late) break;
    if (!sent && sent.error().leaves_open()) continue;
    request.body->set("enforce_nonce", true);  // in case the first one is still on its way
    answer = co_await post(api, request);
  }
  co_return answer;
}

}
