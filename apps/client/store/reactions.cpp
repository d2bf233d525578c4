#include <algorithm>

#include "base/json/reader.h"
#include "store/messages.h"
#include "store/payload.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

const std::string MY_VOTES = "votes";  // no emoji's name

Message* named_message(Store& store, const json::Reader& payload, AsOf as_of) {
  const auto channel = payload.get<Snowflake>("channel_id");
  HistoryState* history = look_up(Writer(store, as_of).index.histories, channel);
  if (history && history->ahead && !as_of.is_heard_again()) history->is_in_doubt = true;
  return edit_message(store, channel, payload.get<Snowflake>("message_id"), as_of);
}

// Reactions and votes by others are counted once. What the gateway reports about my own waits while I am changing them.
bool counts(const Writer& writer, Snowflake message, const std::string& mark, bool mine) {
  if (!mine) return !writer.as_of().is_heard_again();
  return writer.take_news(writer.index.dates.marks[message][mark]);
}

std::string mark_of(const ReactionEmoji& emoji) {
  return emoji.id ? to_string(*emoji.id) : emoji.name;
}

auto find_reaction(Message& message, const ReactionEmoji& emoji) {
  return std::ranges::find_if(message.reactions,
                              [&](const Reaction& reaction) { return same_emoji(reaction.emoji, emoji); });
}

// Mine counts only once: the page that brought the message may have included it.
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

void vote(const Writer& writer, Message& message, uint32_t answer, bool added, Snowflake user) {
  const bool mine = is_me(writer.store(), user);
  if (!message.poll || !counts(writer, message.id, MY_VOTES, mine)) return;
  if (mine && has(my_answers(*message.poll), answer) == added) return;  // counted when I cast it
  apply_vote(*message.poll, answer, added, mine);
}

void react(const Writer& writer, Message& message, const ReactionEmoji& emoji, bool added, Snowflake user) {
  const bool mine = is_me(writer.store(), user);
  if (!counts(writer, message.id, mark_of(emoji), mine)) return;
  if (added)
    add_reaction(message, emoji, mine);
  else
    remove_reaction(message, emoji, mine);
}

// Removes reactions, also those whose dispatches wait to be heard again.
void clear_reactions(const Writer& writer, Message& message, const std::optional<ReactionEmoji>& emoji) {
  std::erase_if(message.reactions,
                [&](const Reaction& reaction) { return !emoji || same_emoji(reaction.emoji, *emoji); });
  auto* marks = look_up(writer.index.dates.marks, message.id);
  if (!marks) return;
  for (auto& [mark, date] : *marks)
    if (mark != MY_VOTES && (!emoji || mark == mark_of(*emoji))) writer.take_last_word(date);
}

}

void apply_reaction_event(Store& store, std::string_view event, json::Reader& reader, AsOf as_of) {
  Message* message = named_message(store, reader, as_of);
  if (!message) return;
  const Writer writer(store, as_of);
  const auto emoji = reader.get<ReactionEmoji>("emoji");
  const auto user = reader.get<Snowflake>("user_id");
  if (event == "MESSAGE_REACTION_ADD") react(writer, *message, emoji, true, user);
  if (event == "MESSAGE_REACTION_REMOVE") react(writer, *message, emoji, false, user);
  if (event == "MESSAGE_REACTION_REMOVE_ALL") clear_reactions(writer, *message, {});
  if (event == "MESSAGE_REACTION_REMOVE_EMOJI") clear_reactions(writer, *message, emoji);
}

void apply_many_event(Store& store, std::string_view, json::Reader& reader, AsOf as_of) {
  Message* message = named_message(store, reader, as_of);
  if (!message) return;
  const Writer writer(store, as_of);
  for_each(part(reader, "reactions"), [&](json::Reader& reaction) {
    const auto emoji = reaction.get<ReactionEmoji>("emoji");
    for (const Snowflake user : reaction.get<std::vector<Snowflake>>("users"))
      react(writer, *message, emoji, true, user);
  });
  for_each(part(reader, "votes"), [&](json::Reader& votes) {
    const auto answer = votes.get<uint32_t>("answer_id");
    for (const Snowflake user : votes.get<std::vector<Snowflake>>("users")) vote(writer, *message, answer, true, user);
  });
}

void apply_poll_vote(Store& store, std::string_view event, json::Reader& reader, AsOf as_of) {
  if (Message* message = named_message(store, reader, as_of))
    vote(Writer(store, as_of), *message, reader.get<uint32_t>("answer_id"), event == "MESSAGE_POLL_VOTE_ADD",
         reader.get<Snowflake>("user_id"));
}

bool set_my_reaction(Store& store, Snowflake channel, Snowflake id, const ReactionEmoji& emoji, bool reacts,
                     AsOf as_of) {
  const Writer writer(store, as_of);
  Message* message = edit_message(store, channel, id, as_of);
  if (!message) return !reacts;
  const auto known = find_reaction(*message, emoji);
  const bool before = known != message->reactions.end() && known->me;
  if (!writer.take_news(writer.index.dates.marks[id][mark_of(emoji)])) return before;
  if (reacts)
    add_reaction(*message, emoji, true);
  else
    remove_reaction(*message, emoji, true);
  return before;
}

std::vector<uint32_t> set_my_votes(Store& store, Snowflake channel, Snowflake id, std::span<const uint32_t> answers,
                                   AsOf as_of) {
  Message* message = edit_message(store, channel, id, as_of);
  const Writer writer(store, as_of);
  if (!message || !message->poll) return {};
  std::vector<uint32_t> before = my_answers(*message->poll);
  if (!writer.take_news(writer.index.dates.marks[id][MY_VOTES])) return before;
  for (const uint32_t answer : before)
    if (!has(answers, answer)) apply_vote(*message->poll, answer, false, true);
  for (const uint32_t answer : answers)
    if (!has(before, answer)) apply_vote(*message->poll, answer, true, true);
  return before;
}

}
