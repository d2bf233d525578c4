#include "backend/tasks/plain_actions.h"

#include <fmt/format.h>

#include "backend/events/requests.h"
#include "text/i18n.h"

namespace backend {
namespace {

using json::object;
using enum discord::http::Method;

std::string message_path(Snowflake channel, Snowflake message) {
  return fmt::format("/channels/{}/messages/{}", channel.value, message.value);
}

}

PlainAction edit_message(const commands::EditMessage& edit) {
  return {Patch, message_path(edit.channel, edit.message), object({{"content", edit.content}}),
          "Couldn't edit message: {e}"};
}

PlainAction delete_message(const commands::DeleteMessage& gone) {
  return {Delete, message_path(gone.channel, gone.message), {}, "Couldn't delete message: {e}"};
}

PlainAction send_typing(const commands::SendTyping& typing) {
  return {Post, fmt::format("/channels/{}/typing", typing.channel.value)};
}

PlainAction update_reaction(const commands::UpdateReaction& reaction) {
  const std::string path = fmt::format("{}/reactions/{}/@me", message_path(reaction.channel, reaction.message),
                                       path_segment(reaction.emoji));
  return {reaction.add ? Put : Delete, path, {}, "Couldn't update reaction: {e}"};
}

PlainAction mark_unread(const commands::MarkUnread& unread) {
  return {Post, message_path(unread.channel, unread.message) + "/ack",
          object({{"manual", true}, {"mention_count", unread.mention_count}})};
}

PlainAction answer_message_request(const commands::AnswerMessageRequest& answer) {
  constexpr int ACCEPTED = 2;
  const std::string path = fmt::format("/channels/{}/recipients/@me", answer.channel.value);
  const char* failure = "Couldn't answer the message request: {e}";
  if (!answer.accept) return {Delete, path, {}, failure};
  return {Put, path, object({{"consent_status", ACCEPTED}}), failure};
}

PlainAction create_channel(const commands::CreateChannel& create) {
  return {Post, fmt::format("/guilds/{}/channels", create.guild.value), create.channel, "Couldn't create it: {e}",
          "Created."};
}

PlainAction modify_channel(const commands::ModifyChannel& modify) {
  return {Patch, fmt::format("/channels/{}", modify.channel.value), modify.changes, "Couldn't save the channel: {e}",
          "Channel saved."};
}

PlainAction delete_channel(const commands::DeleteChannel& gone) {
  return {Delete,
          fmt::format("/channels/{}", gone.channel.value),
          {},
          "Couldn't delete the channel: {e}",
          "Channel deleted."};
}

PlainAction save_server_settings(const commands::SaveServerSettings& save) {
  return {Patch, "/users/@me/guilds/settings", object({{"guilds", save.guilds}}),
          "Couldn't save the server setting: {e}"};
}

PlainAction leave_server(const commands::LeaveServer& leave) {
  return {Delete, fmt::format("/users/@me/guilds/{}", leave.guild.value), object({{"lurking", false}}),
          "Couldn't leave the server: {e}"};
}

net::Task<> run_plain_action(TaskContext session, PlainAction action) {
  const auto answer = co_await session->api.send(action.method, action.path, action.body);
  if (!answer && action.failure) tell_failure(*session, action.failure, answer.error());
  if (answer && action.success) session->events.send(events::InfoToast{std::string(i18n::translate(action.success))});
}

}
