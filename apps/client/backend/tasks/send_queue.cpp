#include "backend/tasks/send_queue.h"

#include <map>
#include <random>

#include "backend/events/relationships.h"
#include "backend/tasks/send_message.h"
#include "discord/routes/channels.h"

namespace backend {
namespace {

using discord::http::ApiResult, discord::http::failed;

net::Task<ApiResult<Snowflake>> conversation_with(TaskContext session, Snowflake user) {
  const auto channel = co_await send(session->api, routes::open_conversation({user}));
  if (!channel) co_return std::unexpected(channel.error());
  const auto id = discord::model::id_from((*channel)["id"]);
  if (!id) co_return failed("Discord didn't return the DM");
  co_return *id;
}

net::Task<> send_invite(TaskContext session, commands::SendInvite invite) {
  ApiResult<Snowflake> channel = invite.channel.value_or(Snowflake{});
  if (!invite.channel) channel = co_await conversation_with(session, invite.user);
  std::optional<std::string> error;
  if (channel) {
    const Outgoing message{{.channel_id = *channel, .content = invite.content, .nonce = invite.nonce}};
    const auto sent = co_await deliver(session, std::make_shared<Outgoing>(message));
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
    co_await send_invite(job.session, std::move(std::get<commands::SendInvite>(job.what)));
    co_await net::sleep(pause_between_invites());
  }
}

net::Task<> send_in_turn(SendQueue queue, net::Turn channel, TaskContext session,
                         std::shared_ptr<const Outgoing> message) {
  const auto turn = message->attachments.empty() ? co_await channel.take() : nullptr;
  co_await send_message(session, message);
  queue.push({session, commands::WithdrawMessage{message->nonce}});  // there is nothing left to end
}

struct Sending {
  std::shared_ptr<Outgoing> message;
  net::Job task;
};

}

net::Task<> run_send_queue(SendQueue queue) {
  SendQueue invites;
  const net::Job inviting = net::start(send_invites(invites));
  std::map<Snowflake, net::Turn> channels;
  std::map<std::string, Sending> sending;  // by nonce
  while (true) {
    SendJob job = co_await queue.pop();
    if (auto* send = std::get_if<commands::SendMessage>(&job.what)) {
      const auto message = std::make_shared<Outgoing>(Outgoing{std::move(send->message)});
      auto task = net::start(send_in_turn(queue, channels[message->channel_id], job.session, message));
      sending[message->nonce] = {message, std::move(task)};
    } else if (const auto* corrected = std::get_if<commands::CorrectMessage>(&job.what)) {
      const auto known = sending.find(corrected->nonce);
      if (known != sending.end()) known->second.message->content = corrected->content;
    } else if (const auto* gone = std::get_if<commands::WithdrawMessage>(&job.what)) {
      const auto known = sending.find(gone->nonce);
      if (known == sending.end()) continue;
      known->second.message->has_arrived = gone->has_arrived;
      if (!gone->has_arrived) sending.erase(known);
    } else {
      invites.push(std::move(job));
    }
  }
}

}
