#include "backend/tasks/plain_actions.h"

#include "backend/events/requests.h"
#include "backend/tasks/repeated_requests.h"
#include "discord/routes/channels.h"
#include "discord/routes/gone.h"
#include "discord/routes/guilds.h"
#include "discord/routes/messages.h"
#include "discord/routes/reactions.h"
#include "text/i18n.h"

namespace backend {

PlainAction delete_message(const commands::DeleteMessage& gone) {
  return {routes::delete_message(gone.channel, gone.message), "Couldn't delete message: {e}"};
}

PlainAction send_typing(const commands::SendTyping& typing) {
  return {routes::typing(typing.channel)};
}

PlainAction update_reaction(const commands::UpdateReaction& reaction) {
  return {routes::set_own_reaction(reaction.channel, reaction.message, reaction.emoji, reaction.add),
          "Couldn't update reaction: {e}"};
}

PlainAction delete_channel(const commands::DeleteChannel& gone) {
  return {routes::delete_channel(gone.channel), "Couldn't delete the channel: {e}", "Channel deleted."};
}

PlainAction leave_server(const commands::LeaveServer& leave) {
  return {routes::leave_guild(leave.guild), "Couldn't leave the server: {e}"};
}

net::Task<> run_plain_action(TaskContext session, PlainAction action) {
  const bool may_be_repeated = action.route.method != discord::http::Method::Post;
  const auto answer = may_be_repeated ? co_await carry_out(session, discord::http::request_of(action.route))
                                      : co_await discord::http::send_for_text(session->api, action.route);
  // Something that is gone already counts as deleted. Not so a message: its deletion has no toast, so the refusal has
  // to say why it still shows.
  const bool is_done = answer || (action.success && routes::is_gone_already(action.route, answer.error()));
  if (!is_done && action.failure) tell_failure(*session, action.failure, answer.error());
  if (is_done && action.success) session->events.send(events::InfoToast{std::string(i18n::translate(action.success))});
}

}
