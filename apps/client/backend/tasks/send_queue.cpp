#include "backend/tasks/send_queue.h"

#include <map>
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

net::Task<> send_invites(SendQueue queue) {
  while (true) {
    SendJob job = co_await queue.pop();
    co_await send_invite(job.session, std::move(std::get<commands::SendInvite>(job.what)), job.written);
    co_await net::sleep(pause_between_invites());
  }
}

net::Task<> send_in_turn(SendQueue queue, net::Turn channel, SendJob job) {
  auto& message = std::get<commands::SendMessage>(job.what).message;
  const std::string nonce = message.nonce;
  const auto turn = message.attachments.empty() ? co_await channel.take() : nullptr;
  co_await send_message(job.session, std::move(message), job.written);
  queue.push({job.session, commands::WithdrawMessage{nonce}});  // there is nothing left to end
}

}

net::Task<> run_send_queue(SendQueue queue) {
  SendQueue invites;
  const net::Job inviting = net::start(send_invites(invites));
  std::map<Snowflake, net::Turn> channels;
  std::map<std::string, net::Job> sending;  // by nonce
  while (true) {
    SendJob job = co_await queue.pop();
    if (const auto* send = std::get_if<commands::SendMessage>(&job.what)) {
      const net::Turn& channel = channels[send->message.channel_id];
      net::Job& task = sending[send->message.nonce];
      task = net::start(send_in_turn(queue, channel, std::move(job)));
    } else if (const auto* gone = std::get_if<commands::WithdrawMessage>(&job.what)) {
      sending.erase(gone->nonce);
    } else {
      invites.push(std::move(job));
    }
  }
}

}
