#include "backend/tasks/read_marks.h"

#include "backend/events/requests.h"
#include "backend/tasks/repeated_requests.h"
#include "base/json/parse.h"
#include "discord/routes/read_states.h"
#include "store/read_states.h"
#include "text/i18n.h"

namespace backend {
namespace {

using discord::http::ApiResult;

struct Mark {
  Snowflake channel, message;
  std::optional<uint32_t> mentions{};  // set by hand: from here on all is unread again
  uint64_t number = 0;
  bool is_sent = false, is_answered = false;
};
using Marks = std::vector<Mark>;

// The marks of one account.
struct ReadMarks {
  net::Turn turn;
  std::optional<std::string> token;  // for the next one
  std::map<Snowflake, Mark> last;    // of each channel, until READY knows of it
  uint64_t made = 0;
};

routes::Call call_for(ReadMarks& all, const Marks& marks, bool in_bulk) {
  if (in_bulk) {
    std::vector<routes::ReadMark> read;
    for (const Mark& mark : marks) read.push_back({mark.channel, mark.message});
    return routes::ack_bulk(read);
  }
  const Mark& mark = marks.front();
  if (mark.mentions) return routes::mark_unread(mark.channel, mark.message, *mark.mentions);
  return routes::ack(mark.channel, mark.message, std::exchange(all.token, {}));
}

// Reading marks the newest message. So if the service names a newer one, another device has read on since.
bool is_outrun(const Mark& mark, std::optional<Snowflake> told) {
  return !mark.mentions && told > mark.message;
}

net::Task<ApiResult<std::string>> keep_sending(TaskContext session, Marks marks, bool in_bulk = false) {
  auto& all = session->account->state<ReadMarks>();
  for (Mark& mark : marks) {
    mark.number = ++all.made;
    all.last[mark.channel] = mark;
  }
  const auto is_outdated = [&](const Mark& mark) {
    const auto last = all.last.find(mark.channel);
    return last == all.last.end() || last->second.number != mark.number;
  };
  ApiResult<std::string> answer;
  for (Repetition repetition(session);;) {
    auto turn = co_await all.turn.take();
    std::erase_if(marks, is_outdated);
    if (marks.empty()) co_return "";
    for (const Mark& mark : marks) all.last[mark.channel].is_sent = true;
    discord::http::Request request = discord::http::request_of(call_for(all, marks, in_bulk));
    request.time_limit = std::chrono::seconds(10);  // the marks made after it wait for it
    request.is_unasked = true;
    answer = co_await session->api.execute(std::move(request));
    if (answer || !answer.error().is_temporary()) break;
    turn.reset();
    // A mark is repeated without an end, so a service that answers with errors is asked less and less often. Without
    // the gateway nobody knows whether another device has read on.
    do {
      co_await repetition.pause(answer.error(), std::chrono::seconds(answer.error().status == 0 ? 4 : 60));
    } while (!*session->is_connected && !session->is_over);
  }
  const json::Value told = json::parse(answer.value_or("")).value_or(json::Value());
  if (told["token"].kind() == json::Kind::Text) all.token = told["token"].text();
  std::erase_if(marks, is_outdated);
  for (const Mark& mark : marks) all.last[mark.channel].is_answered = true;
  co_return answer;
}

}

net::Task<> ack_task(TaskContext session, commands::AckMessage ack) {
  co_await keep_sending(std::move(session), {{ack.channel, ack.message}});
}

net::Task<> ack_many_task(TaskContext session, commands::AckMessages ack) {
  const Errand errand = session->events.errand();
  Marks marks;
  for (const auto& [channel, message] : ack.marks) marks.push_back({channel, message});
  const auto answer = co_await keep_sending(session, std::move(marks), true);
  if (!answer)
    listeners(*session, answer.error())
        .send(events::ErrorToast{
            i18n::translate_format("Couldn't mark the server as read: {e}", {{"e", answer.error().text}})});
}

net::Task<> mark_unread_task(TaskContext session, commands::MarkUnread unread) {
  const Errand errand = session->events.errand();
  co_await keep_sending(session, {{unread.channel, unread.message, unread.mention_count}});
}

void put_read_marks(const TaskContext& session, store::Store& account) {
  auto& last = session->account->state<ReadMarks>().last;
  std::erase_if(last, [&](const auto& entry) {
    const auto state = account->read_states.find(entry.first);
    return state != account->read_states.end() && is_outrun(entry.second, state->second.last_message_id);
  });
  for (const auto& [channel, mark] : last)
    if (mark.mentions)
      store::set_last_read(account, channel, mark.message);
    else
      store::mark_read_to(account, channel, mark.message, store::AsOf::before_everything());
}

// While a mark still waits to be sent, a report can only be about an earlier one, even if it names the same message.
void read_mark_told(const TaskContext& session, std::string_view text) {
  const json::Value told = json::parse(text).value_or(json::Value());
  const auto message = discord::model::id_from(told["message_id"]);
  std::erase_if(session->account->state<ReadMarks>().last, [&](const auto& entry) {
    const auto& [channel, mark] = entry;
    const bool is_this =
        message == mark.message && mark.is_sent && told["manual"].boolean() == mark.mentions.has_value();
    return discord::model::id_from(told["channel_id"]) == channel && (is_this || is_outrun(mark, message));
  });
}

void forget_answered_marks(const TaskContext& session) {
  std::erase_if(session->account->state<ReadMarks>().last, [](const auto& entry) { return entry.second.is_answered; });
}

}
