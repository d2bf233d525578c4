#include "backend/tasks/invites.h"

#include <random>

#include "backend/events/relationships.h"
#include "backend/tasks/send_message.h"
#include "discord/routes/channels.h"

namespace backend {
namespace {

using discord::http::ApiError, discord::http::failed;

struct Inviting {
  net::Turn turn;
};

net::Task<ApiResult<Snowflake>> conversation_with(TaskContext session, Snowflake user) {
  const auto channel = co_await send(session->api, routes::open_conversation({user}));
  if (!channel) co_return std::unexpected(channel.error());
  const auto id = discord::model::id_from((*channel)["id"]);
  if (!id) co_return failed("Discord didn't return the DM");
  co_return *id;
}

net::Task<std::optional<ApiError>> send_invite(TaskContext session, const commands::SendInvite& invite) {
  ApiResult<Snowflake> channel = invite.channel.value_or(Snowflake{});
  if (!invite.channel) channel = co_await conversation_with(session, invite.user);
  if (!channel) co_return channel.error();
  const Outgoing message{
      {.channel_id = *channel, .content = invite.content, .nonce = invite.nonce, .author = invite.author}};
  const auto sent = co_await deliver(session, std::make_shared<Outgoing>(message));
  co_return sent ? std::nullopt : std::optional(sent.error());
}

// Invites to many people at once would look like spam.
std::chrono::milliseconds pause_between_invites() {
  static std::minstd_rand numbers{std::random_device()()};
  return std::chrono::milliseconds(std::uniform_int_distribution(1200, 1800)(numbers));
}

}

net::Task<> send_invite_task(TaskContext session, commands::SendInvite invite) {
  const auto turn = co_await session->account->state<Inviting>().turn.take();
  const auto error = co_await send_invite(session, invite);
  const auto text = error ? std::optional(error->text) : std::nullopt;
  listeners(*session, error.value_or(ApiError())).send(events::InviteSent{invite.user, text});
  invite.errand.reset();
  co_await net::sleep(pause_between_invites());
}

}
