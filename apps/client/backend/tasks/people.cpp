#include "backend/tasks/people.h"

#include "backend/events/relationships.h"
#include "backend/tasks/repeated_requests.h"
#include "discord/routes/relationships.h"
#include "text/i18n.h"

namespace backend {

net::Task<> send_friend_request_task(TaskContext session, commands::SendFriendRequestByName friend_request) {
  const Errand errand = session->events.errand();
  const auto answer = co_await send(session->api, routes::add_friend_by_name(friend_request.name),
                                    {discord::http::context_properties_header("Add Friend")});
  if (answer) co_return session->events.send(events::FriendRequestSent{std::move(friend_request.name)});

  const discord::http::ApiError& error = answer.error();
  if (error.leaves_open()) co_await catch_up(session, LONGEST_DOUBT);
  const std::string text = error.is_given_up ? ""
                           : error.captcha
                               ? std::string(i18n::translate("Discord didn't accept the captcha. Try again."))
                               : error.text;
  session->events.send(events::FriendRequestSent{std::move(friend_request.name), base::Error{text}});
}

}
