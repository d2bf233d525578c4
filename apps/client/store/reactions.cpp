#include <algorithm>

#include "base/json/reader.h"
#include "store/messages.h"
#include "store/payload.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

Message* named_message(Store& store, const json::Reader& payload, AsOf as_of) {
  const auto channel = payload.get<Snowflake>("channel_id");
  HistoryState* history = look_up(Writer(store, as_of).index.histories, channel);
  if (history && history->ahead) history->is_in_doubt = true;
  return edit_message(store, channel, payload.get<Snowflake>("message_id"), as_of);
}

auto find_reaction(Message& message, const ReactionEmoji& emoji) {
  return std::ranges::find_if(message.reactions,
                              [&](const Reaction& reaction) { return same_emoji(reaction.emoji, emoji); });
}

// Mine counts once: the page that brought the message may have known of it.
void add_reaction(Message& message, const ReactionEmoji& emoji, bool mine) {
  auto reaction = find_reaction(message, emoji);
  if (reaction == message.reactions.end()) reaction = message.reactions.insert(reaction, {.emoji = emoji});
  if (mine && reaction->me) return;
  ++reaction->count;
  reaction->me |= mine;
}

void remove_reaction(Message& message, const ReactionEmoji& emoji, bool mine) {
  const auto reaction = find_reaction(message, emoji);
  if (reaction == message.reactions.end() || (mine && !reaction->me)) return;
  if (mine) reaction->me = false;
  if (reaction->count <= 1)
    message.reactions.erase(reaction);
  else
    --reaction->count;
}

std::vector<uint32_t> my_answers(const Poll& poll) {
  std::vector<uint32_t> answers;
  if (poll.results)
    for (const PollAnswerCount& count : poll.results->answer_counts)
      if (count.me_voted) answers.push_back(count.id);
  return answers;
}

bool has(std::span<const uint32_t> answers, uint32_t answer) {
  return std::ranges::find(answers, answer) != answers.end();
}

void vote(const Store& store, Message& message, uint32_t answer, bool added, Snowflake user) {
  if (!message.poll) return;
  const bool mine = is_me(store, user);
  // My own vote was counted when I cast it.
  if (mine && has(my_answers(*message.poll), answer) == added) return;
  apply_vote(*message.poll, answer, added, mine);
}

}

void apply_reaction_event(Store& store, std::string_view event, json::Reader& reader, AsOf as_of) {
  Message* message = named_message(store, reader, as_of);
  if (!message) return;
  const auto emoji = reader.get<ReactionEmoji>("emoji");
  const bool mine = is_me(store, reader.get<Snowflake>("user_id"));
  if (event == "MESSAGE_REACTION_ADD") add_reaction(*message, emoji, mine);
  if (event == "MESSAGE_REACTION_REMOVE") remove_reaction(*message, emoji, mine);
  if (event == "MESSAGE_REACTION_REMOVE_ALL") message->reactions.clear();
  if (event == "MESSAGE_REACTION_REMOVE_EMOJI")
    std::erase_if(message->reactions, [&](const Reaction& reaction) { return same_emoji(reaction.emoji, emoji); });
}

void apply_many_event(Store& store, std::string_view, json::Reader& reader, AsOf as_of) {
  Message* message = named_message(store, reader, as_of);
  if (!message) return;
  for_each(part(reader, "reactions"), [&](json::Reader& reaction) {
    const auto emoji = reaction.get<ReactionEmoji>("emoji");
    for (const Snowflake user : reaction.get<std::vector<Snowflake>>("users"))
      add_reaction(*message, emoji, is_me(store, user));
  });
  for_each(part(reader, "votes"), [&](json::Reader& votes) {
    const auto answer = votes.get<uint32_t>("answer_id");
    for (const Snowflake user : votes.get<std::vector<Snowflake>>("users")) vote(store, *message, answer, true, user);
  });
}

void apply_poll_vote(Store& store, std::string_view event, json::Reader& reader, AsOf as_of) {
  if (Message* message = named_message(store, reader, as_of))
    vote(store, *message, reader.get<uint32_t>("answer_id"), event == "MESSAGE_POLL_VOTE_ADD",
         reader.get<Snowflake>("user_id"));
}

std::vector<uint32_t> set_my_votes(Store& store, Snowflake channel, Snowflake id, std::span<const uint32_t> answers,
                                   AsOf as_of) {
  Message* message = edit_message(store, channel, id, as_of);
  if (!message || !message->poll) return {};
  std::vector<uint32_t> before = my_answers(*message->poll);
  for (const uint32_t answer : before)
    if (!has(answers, answer)) apply_vote(*message->poll, answer, false, true);
  for (const uint32_t answer : answers)
    if (!has(before, answer)) apply_vote(*message->poll, answer, true, true);
  return before;
}

}
