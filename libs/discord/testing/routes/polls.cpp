#include <algorithm>

#include "discord/testing/routes.h"
#include "discord/testing/votes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

Answer vote(Call& call) {
  Channel& channel = call.open_channel();
  const auto message =
      std::ranges::find(channel.messages, call.id(1), [](const Value& one) { return id_of(one["id"]); });
  if (message == channel.messages.end() || !message->has("poll")) refuse(404, "Unknown Message", 10008);
  Value poll = (*message)["poll"], counts = json::list();
  const auto chosen = call.body["answer_ids"].items();
  if (chosen.size() > 1 && !poll["allow_multiselect"].boolean())
    refuse_field("answer_ids", "Only one answer is allowed.");

  for (const Value& answer : poll["answers"].items()) {
    const Snowflake number = id_of(answer["answer_id"]);
    std::set<Snowflake>& voters = call.world.state<Votes>().voters[call.id(1)][number.value];
    const bool is_chosen = std::ranges::count(chosen, number, id_of);
    if (is_chosen ? voters.insert(call.me->id).second : voters.erase(call.me->id) > 0)
      call.world.tell_channel(channel, is_chosen ? "MESSAGE_POLL_VOTE_ADD" : "MESSAGE_POLL_VOTE_REMOVE",
                              object({{"user_id", call.me->id},
                                      {"channel_id", channel.id},
                                      {"message_id", call.id(1)},
                                      {"answer_id", number.value}}));
    counts.push(object({{"id", number.value}, {"count", voters.size()}, {"me_voted", false}}));
  }
  poll.set("results", object({{"is_finalized", false}, {"answer_counts", std::move(counts)}}));
  message->set("poll", std::move(poll));
  return done();
}

constexpr Route ROUTES[] = {{"PUT", "/channels/:/polls/:/answers/@me", vote}};

}

extern const Subject POLLS{.routes = ROUTES};

}
