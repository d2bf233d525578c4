#include "backend/tasks/send_queue.h"

#include <random>

#include "backend/events/relationships.h"
#include "backend/tasks/send_message.h"
#include "discord/api/messages.h"
#include "discord/routes/channels.h"

namespace backend {
namespace {

using std::chrono::steady_clock;

using discord::http::ApiResult, discord::http::failed;

net::Task<ApiResult<Snowflake>> conversation_with(TaskContext session, Snowflake user) {
  const auto channel = co_await send(session->api, routes::open_conversation({user}));
  if (!channel) co_return std::unexpected(channel.error());
  const auto id = discord::model::id_from((*channel)["id"]);
  if (!id) co_return failed("Discord didn't return the DM");
  co_return *id;
}

net::Task<> send_invite(TaskContext session, commands::SendInvite invite, steady_clock::time_point written) {
  ApiResult<Snowflake> channel = invite.channel.value_or(Snowflake{});
  if (!invite.channel) channel = co_await conversation_with(session, invite.user);
  std::optional<std::string> error;
  if (channel) {
    discord::model::OutgoingMessage message{.channel_id = *channel, .content = invite.content, .nonce = invite.nonce};
    const auto sent = co_await discord::http::send_message_with_files(session->api, std::move(message), written);
    if (!sent) error = sent.error().text;
  } else {
    error = channel.error().text;
  }
  session->events.send(events::InviteSent{invite.user, std::move(error)});
}

// Invites to many people at once would look like spam.
std::chrono::milliseconds pause_between_invites() {
  static std::minstd_rand numbers{std::random_device()()};
  return std::chrono::milliseconds(std::uniform_int_distribution(1200, 1800)(numbers));
}

}

net::Task<> run_send_queue(SendQueue queue) {
  std::optional<steady_clock::time_point> next_invite;
  while (true) {
    SendJob job = co_await queue.pop();
    if (auto* send = std::get_if<commands::SendMessage>(&job.what)) {
      co_await send_message(job.session, std::move(send->message), job.written);
      continue;
    }
    const auto now = steady_clock::now();
    if (next_invite && *next_invite > now)
      co_await net::sleep(std::chrono::ceil<std::chrono::milliseconds>(*next_invite - now));
    co_await send_invite(job.session, std::move(std::get<commands::SendInvite>(job.what)), job.written);
    next_invite = steady_clock::now() + pause_between_invites();
  }
}

}
