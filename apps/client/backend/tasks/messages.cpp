#include "backend/tasks/messages.h"

#include "backend/events/media.h"
#include "backend/events/messages.h"
#include "backend/tasks/keyed_requests.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/url.h"
#include "discord/api/ratelimit.h"
#include "discord/api/server.h"
#include "discord/routes/messages.h"
#include "net/http_client.h"

namespace backend {
namespace {

using discord::model::Message;

// All pages but the newest are loaded at a reader's pace, for all channels and accounts together.
net::Task<> wait_for_further_page() {
  static discord::ratelimit::HistoryPacer pacer;
  const auto wait = pacer.next_wait(std::chrono::steady_clock::now());
  if (wait.count() <= 0) co_return;
  log::info("discord::ratelimit", "history: next page in {:.1f}s", std::chrono::duration<double>(wait).count());
  co_await net::sleep(wait);
}

// A message that can't be read doesn't spoil the others.
ApiResult<std::vector<Message>> read_messages(const ApiResult<std::string>& answer, size_t& unreadable) {
  if (!answer) return std::unexpected(answer.error());
  std::vector<Message> messages;
  json::Reader reader = json::lenient(*answer);
  for (json::Items item(reader); item.next();) {
    if (read_leniently(reader, messages.emplace_back())) continue;
    messages.pop_back();
    ++unreadable;
  }
  if (reader.failed()) return discord::http::failed(reader.error());
  if (messages.empty() && unreadable) return discord::http::failed("none of the messages can be read");
  return messages;
}

// Addresses are fetched over https only, or from the very server that the client uses.
bool may_be_fetched(std::string_view address) {
  const auto url = text::parse_url(address), own = text::parse_url(discord::server::base_url());
  return url && (url->scheme == "https" || (own && origin(*url) == origin(*own)));
}

}

net::Task<> fetch_messages_task(TaskContext session, commands::FetchMessages fetch) {
  if (fetch.question.before || fetch.question.after) co_await wait_for_further_page();
  const auto page = co_await send_for_text(session->api, routes::messages(fetch.channel, fetch.question));
  size_t unreadable = 0;
  auto messages = read_messages(page, unreadable);
  session->events.send(events::MessagesLoaded{fetch.channel, fetch.question, std::move(messages), unreadable});
  if (page)
    session->gateway.when_caught_up(
        [=, events = session->events] { events.send(events::GatewayCaughtUp{fetch.channel, fetch.question}); });
}

net::Task<> slow_mode_changed_task(TaskContext session, commands::SlowModeChanged changed) {
  session->api.slow_mode_changed(changed.channel);
  co_return;
}

// A command of its own, since nobody needs to know if it is held back or refused.
net::Task<> send_typing_task(TaskContext session, commands::SendTyping typing) {
  discord::http::Request request = discord::http::request_of(routes::typing(typing.channel));
  request.is_unasked = true;
  co_await session->api.execute(std::move(request));
}

net::Task<> edit_message_task(TaskContext session, commands::EditMessage edit) {
  const routes::Call call = routes::edit_message(edit.channel, edit.message, edit.content);
  const auto answer = co_await outcome(session, {.method = call.method,
                                                 .path = call.path,
                                                 .body = *call.body,
                                                 .tries = commands::Tries::UntilAnswered,
                                                 .first = edit.first});
  const auto error = answer ? std::nullopt : std::optional(answer.error().text);
  session->events.for_session(0).send(events::EditDone{edit.message, error, answer.value_or("")});
}

net::Task<> fetch_sound_task(TaskContext session, commands::FetchSound fetch) {
  using Bytes = std::shared_ptr<const std::string>;
  constexpr size_t MOST_BYTES = 2 << 20;  // four times what the service takes
  const auto tell = [&](ApiResult<Bytes> bytes) {
    session->events.send(events::SoundFetched{fetch.address, std::move(bytes)});
  };
  if (!may_be_fetched(fetch.address)) co_return tell(std::unexpected(base::Error{"the address isn't secure (https)"}));
  auto answer = co_await session->api.plain().send({.url = fetch.address, .most_bytes = MOST_BYTES});
  if (!answer) co_return tell(std::unexpected(base::Error{answer.error().text}));
  if (answer->status < 200 || answer->status > 299)
    co_return tell(std::unexpected(discord::http::ApiError({std::to_string(answer->status)}, answer->status)));
  tell(std::make_shared<const std::string>(std::move(answer->body)));
}

}
