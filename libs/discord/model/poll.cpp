#include "discord/model/poll.h"

#include <algorithm>

#include "base/json/record.h"

namespace discord::model {

constexpr json::Fields poll_media_fields{
    json::nullable<&PollMedia::text>("text"),
    json::field<&PollMedia::emoji>("emoji"),
};

constexpr json::Fields poll_answer_fields{
    json::field<&PollAnswer::answer_id>("answer_id"),
    json::field<&PollAnswer::poll_media>("poll_media"),
};

constexpr json::Fields poll_answer_count_fields{
    json::field<&PollAnswerCount::id>("id"),
    json::field<&PollAnswerCount::count>("count"),
    json::field<&PollAnswerCount::me_voted>("me_voted"),
};

constexpr json::Fields poll_results_fields{
    json::field<&PollResults::is_finalized>("is_finalized"),
    json::field<&PollResults::answer_counts>("answer_counts"),
};

constexpr json::Fields poll_fields{
    json::field<&Poll::question>("question"),       json::field<&Poll::answers>("answers"),
    json::nullable<&Poll::expiry>("expiry"),        json::field<&Poll::allow_multiselect>("allow_multiselect"),
    json::field<&Poll::layout_type>("layout_type"), json::field<&Poll::results>("results"),
};

void apply_vote(Poll& poll, uint32_t answer, bool add, bool mine) {
  if (!poll.results) poll.results.emplace();
  auto& counts = poll.results->answer_counts;
  auto count = std::ranges::find(counts, answer, &PollAnswerCount::id);
  if (count == counts.end()) count = counts.insert(count, {.id = answer});
  if (add)
    ++count->count;
  else if (count->count > 0)
    --count->count;
  if (mine) count->me_voted = add;
}

void apply_update(Poll& poll, const Poll& told) {
  poll.expiry = told.expiry;
  if (!told.results || !told.results->is_finalized) return;
  const auto before = std::exchange(poll.results, told.results).value_or(PollResults());
  for (PollAnswerCount& count : poll.results->answer_counts)
    count.me_voted = std::ranges::any_of(
        before.answer_counts, [&](const PollAnswerCount& one) { return one.id == count.id && one.me_voted; });
}

const json::Table PollMedia::table = json::table<poll_media_fields>;
const json::Table PollAnswer::table = json::table<poll_answer_fields>;
const json::Table PollAnswerCount::table = json::table<poll_answer_count_fields>;
const json::Table PollResults::table = json::table<poll_results_fields>;
const json::Table Poll::table = json::table<poll_fields>;

}
