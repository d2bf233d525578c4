#include "backend/tasks/people.h"

#include <fmt/format.h>

#include "backend/events/relationships.h"
#include "backend/tasks/id_queries.h"
#include "base/log.h"
#include "discord/api/users.h"
#include "text/i18n.h"

namespace backend {
namespace {

using discord::http::Request;
using enum discord::http::Method;

net::Task<> load_profile(TaskContext session, Snowflake user, std::optional<Snowflake> guild) {
  auto profile = co_await discord::http::user_profile(session->api, user, guild);
  session->events.send(events::ProfileLoaded{user, guild, for_event(std::move(profile))});
}

std::vector<events::MessageRequestPreview> read_previews(std::string_view answer) {
  std::vector<events::MessageRequestPreview> previews;
  json::Reader reader(answer);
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

net::Task<> fetch_profile_task(TaskContext session, commands::FetchProfile fetch) {
  return load_profile(std::move(session), fetch.user, fetch.guild);
}

// The profile follows, since an open one shows the roles.
net::Task<> change_role_task(TaskContext session, commands::ChangeMemberRole change) {
  const auto answer = co_await session->api.send(
      change.add ? Put : Delete,
      fmt::format("/guilds/{}/members/{}/roles/{}", change.guild.value, change.user.value, change.role.value));
  if (!answer) co_return tell_failure(*session, "Couldn't change the role: {e}", answer.error());
  co_await load_profile(session, change.user, change.guild);
}

net::Task<> open_dm_task(TaskContext session, commands::OpenDm open) {
  auto channel = co_await discord::http::open_dm(session->api, open.user);
  if (!channel) co_return tell_failure(*session, "Couldn't open DM: {e}", channel.error());
  session->events.send(events::DmOpened{std::move(*channel)});
}

net::Task<> leave_group_task(TaskContext session, commands::LeaveGroupDm leave) {
  const auto answer =
      co_await session->api.send(Delete, fmt::format("/channels/{}?silent={}", leave.channel.value, leave.silent));
  if (!answer) co_return tell_failure(*session, "Couldn't leave the group: {e}", answer.error());
  session->events.send(events::GroupLeft{leave.channel});
}

net::Task<> load_message_request_previews_task(TaskContext session, commands::FetchMessageRequestData fetch) {
  constexpr size_t AT_ONCE = 25;
  for (const std::string& query : id_queries("channel_ids", fetch.channels, AT_ONCE)) {
    const auto answer =
        co_await session->api.execute({.path = "/users/@me/message-requests/supplemental-data?" + query});
    if (answer)
      session->events.send(events::MessageRequestPreviews{read_previews(*answer)});
    else
      log::warn("talverno::backend", "message request previews: {}", answer.error().text);
  }
}

net::Task<> send_friend_request_task(TaskContext session, commands::SendFriendRequestByName friend_request) {
  Request request{Post, "/users/@me/relationships",
                  json::object({{"username", friend_request.name}, {"discriminator", nullptr}}),
                  discord::http::captcha_headers(friend_request.answer)};
  request.headers.insert(request.headers.begin(), discord::http::context_properties_header("Add Friend"));
  const auto answer = co_await session->api.execute(std::move(request));
  if (answer) co_return session->events.send(events::FriendRequestSent{std::move(friend_request.name)});

  const discord::http::ApiError& error = answer.error();
  if (error.captcha && !friend_request.answer)
    co_return session->events.send(events::FriendRequestByNameCaptcha{friend_request.name, *error.captcha});
  const std::string text =
      error.captcha ? std::string(i18n::translate("Discord didn't accept the captcha. Try again.")) : error.text;
  session->events.send(events::FriendRequestSent{std::unexpected(base::Error{text})});
}

net::Task<> set_user_ignored_task(TaskContext session, commands::SetIgnored ignore) {
  Request request{ignore.ignored ? Put : Delete,
                  fmt::format("/users/@me/relationships/{}/ignore", ignore.user.value),
                  {},
                  {discord::http::context_properties_header("User Profile")}};
  const auto answer = co_await session->api.execute(std::move(request));
  std::optional<std::string> error;
  if (!answer) error = answer.error().text;
  session->events.send(events::IgnoreChanged{ignore.user, ignore.ignored, std::move(error)});
}

}
