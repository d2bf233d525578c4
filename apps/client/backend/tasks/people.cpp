#include "backend/tasks/people.h"

#include "backend/events/relationships.h"
#include "backend/tasks/repeated_requests.h"
#include "base/log.h"
#include "discord/routes/channels.h"
#include "discord/routes/relationships.h"
#include "text/i18n.h"

namespace backend {
namespace {

std::vector<events::MessageRequestPreview> read_previews(std::string_view answer) {
  std::vector<events::MessageRequestPreview> previews;
  json::Reader reader = json::lenient(answer);
  if (reader.next() != json::Kind::List) return previews;
  for (json::Items item(reader); item.next();) {
    json::Reader channel = reader, message = reader;
    events::MessageRequestPreview preview;
    if (!channel.enter("channel_id") || !message.enter("message_preview")) continue;
    const auto id = discord::model::id_from(channel);
    if (!id || !read_leniently(message, preview.message)) continue;
    preview.channel = *id;
    previews.push_back(std::move(preview));
  }
  return previews;
}

}

net::Task<> load_message_request_previews_task(TaskContext session, commands::FetchMessageRequestData fetch) {
  constexpr size_t AT_ONCE = 25;
  const std::vector<Snowflake>& all = fetch.channels;
  for (size_t at = 0; at < all.size(); at += AT_ONCE) {
    const std::vector<Snowflake> channels(all.begin() + at, all.begin() + std::min(at + AT_ONCE, all.size()));
    const auto answer = co_await send_for_text(session->api, routes::message_request_previews(channels));
    if (answer)
      session->events.send(events::MessageRequestPreviews{read_previews(*answer)});
    else
      log::warn("talverno::backend", "message request previews: {}", answer.error().text);
  }
}

net::Task<> send_friend_request_task(TaskContext session, commands::SendFriendRequestByName friend_request) {
  const Errand errand = session->events.errand();
  discord::http::Headers headers = discord::http::captcha_headers(friend_request.answer);
  headers.insert(headers.begin(), discord::http::context_properties_header("Add Friend"));
  const auto answer = co_await send(session->api, routes::add_friend_by_name(friend_request.name), std::move(headers));
  if (answer) co_return session->events.send(events::FriendRequestSent{std::move(friend_request.name)});

  const discord::http::ApiError& error = answer.error();
  if (error.leaves_open()) co_await catch_up(session, LONGEST_DOUBT);
  if (error.captcha && !friend_request.answer)
    co_return session->events.send(events::FriendRequestByNameCaptcha{friend_request.name, *error.captcha});
  const std::string text =
      error.captcha ? std::string(i18n::translate("Discord didn't accept the captcha. Try again.")) : error.text;
  session->events.send(events::FriendRequestSent{std::move(friend_request.name), base::Error{text}});
}

}
