#include "backend/tasks/send_queue.h"

#include <map>

#include "backend/tasks/repeated_requests.h"
#include "backend/tasks/send_message.h"
#include "discord/routes/channels.h"

namespace backend {
namespace {

net::Task<> send_in_turn(SendQueue queue, net::Turn place, TaskContext session,
                         std::shared_ptr<const Outgoing> message) {
  const auto turn = co_await place.take();
  // The service marks everything above a new message as read, so READY must first say what was read until then.
  if (!session->is_ready) co_await catch_up(session, std::chrono::seconds(10));
  session->is_ready = true;
  co_await send_message(session, message);
  queue.push({session, commands::WithdrawMessage{message->nonce}});  // forgets it, since it is done
}

struct Sending {
  std::shared_ptr<Outgoing> message;
  net::Job task;
};

}

net::Task<> run_send_queue(SendQueue queue) {
  std::map<std::string, Sending> sending;  // by nonce
  while (true) {
    SendJob job = co_await queue.pop();
    if (auto* send = std::get_if<commands::SendMessage>(&job.what)) {
      const auto message = std::make_shared<Outgoing>(Outgoing{std::move(send->message)});
      std::string record = routes::channel(message->channel_id).path + "/messages";
      if (!message->attachments.empty()) record += "/" + message->nonce;  // files hold up no other message
      auto task = net::start(send_in_turn(queue, job.session->account->changing[record], job.session, message));
      sending[message->nonce] = {message, std::move(task)};
    } else if (const auto* corrected = std::get_if<commands::CorrectMessage>(&job.what)) {
      const auto known = sending.find(corrected->nonce);
      if (known != sending.end()) known->second.message->content = corrected->content;
    } else if (const auto* arrived = std::get_if<commands::MessageArrived>(&job.what)) {
      const auto known = sending.find(arrived->nonce);
      if (known != sending.end()) known->second.message->has_arrived = true;
    } else if (const auto* gone = std::get_if<commands::WithdrawMessage>(&job.what)) {
      sending.erase(gone->nonce);
    }
  }
}

}
