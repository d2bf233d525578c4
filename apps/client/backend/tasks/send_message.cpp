#include "backend/tasks/send_message.h"

#include "backend/events/messages.h"
#include "backend/tasks/repeated_requests.h"
#include "discord/api/messages.h"
#include "text/i18n.h"

namespace backend {
namespace {

struct Arrived {
  std::map<Snowflake, Snowflake> newest;  // by channel
};

}

net::Task<ApiResult<discord::model::Message>> deliver(TaskContext session, std::shared_ptr<const Outgoing> message) {
  const Errand errand = session->events.errand();
  Repetition repetition(session);
  const auto again = [&](discord::http::ApiError error) -> net::Task<bool> {
    co_return co_await repetition.follows(std::move(error)) && !message->has_arrived;
  };
  co_return co_await discord::http::send_message_with_files(
      session->api, message, session->account->state<Arrived>().newest[message->channel_id], again);
}

net::Task<> send_message(TaskContext session, std::shared_ptr<const Outgoing> sent) {
  const auto answer = co_await deliver(session, sent);
  const discord::model::OutgoingMessage& message = *sent;
  const EventSender events = session->events.for_session(0);
  if (answer) co_return events.send(events::MessageSent{message.channel_id, message.nonce, *answer});
  const discord::http::ApiError& error = answer.error();
  const auto fail = [&](std::string text) {
    events.send(events::SendFailed{message.channel_id, message.nonce, std::move(text)});
  };
  if (error.is_given_up) co_return fail({});
  if (!error.captcha) co_return fail(error.text);
  fail(std::string(
      i18n::translate("Discord wants a captcha for this message, and TalVerno couldn't complete it. Try again, "
                      "or send it once from Discord itself.")));
}

}
