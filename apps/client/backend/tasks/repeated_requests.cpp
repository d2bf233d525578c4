#include "backend/tasks/repeated_requests.h"

#include <algorithm>

#include "base/json/parse.h"
#include "discord/model/error_code.h"
#include "discord/routes/gone.h"

namespace backend {

using discord::http::ApiError, discord::http::Method, discord::http::Request, discord::routes::is_gone;
using namespace std::chrono_literals;

namespace {

// "/channels/1" for "/channels/1/recipients/2", so that nobody is added to a conversation that is closed already.
std::string record_of(std::string_view path) {
  return std::string(path.substr(0, std::min(path.find('?'), path.find("/recipients/"))));
}

// Null: the service says that there is none. An answer that can't be read is an error, since saving over it would
// delete whatever is there.
net::Task<ApiResult<json::Value>> newest_record(TaskContext session, std::string path) {
  Request question{.path = std::move(path), .time_limit = 10s};
  auto newest = discord::http::read_answer<json::Value>(co_await session->api.execute(std::move(question)));
  if (newest && newest->is_null()) co_return discord::http::failed("the answer can't be read");
  if (!newest && is_gone(newest.error())) co_return json::Value();
  co_return newest;
}

// Applies a change to what the service has by now, anew in every try, since others may have saved meanwhile. A body
// that is just `true` says that nothing is left to change, as after a try whose answer was lost.
net::Task<ApiResult<std::string>> save(TaskContext session, Request request,
                                       std::shared_ptr<const routes::Rebase> rebase) {
  constexpr int MOST_ROUNDS = 12;
  for (int round = 0; round < MOST_ROUNDS; ++round) {
    const auto newest = co_await newest_record(session, rebase->path);
    if (!newest) co_return std::unexpected(newest.error());
    request.body = rebase->body(*newest);
    if (request.body->is_null()) co_return discord::http::failed("couldn't decode Discord settings");
    if (request.body->boolean()) co_return "null";
    auto answer = co_await session->api.execute(request);
    const bool was_outrun = answer && json::parse(*answer).value_or(json::Value())["out_of_date"].boolean();
    if (!was_outrun) co_return answer;
  }
  co_return std::unexpected(ApiError({"another client changed the settings at the same time"}, 409));
}

// Before the user leaves a conversation, waits until their messages there are sent, files included.
net::Task<bool> last_words(TaskContext session, std::string messages) {
  for (auto& [record, turn] : session->account->changing)  // which only ever grows
    if (record.starts_with(messages)) co_await turn.take();
  co_return true;
}

}

net::Task<bool> Repetition::follows(ApiError error) {
  constexpr int MOST_TRIES = 12;
  if (!error.leaves_open() || ++tries_ == MOST_TRIES) co_return false;
  co_await pause(std::move(error));
  co_return true;
}

net::Task<> Repetition::pause(ApiError error, std::chrono::milliseconds longest) {
  constexpr int SECONDS_BETWEEN_TRIES_OFFLINE = 15;
  if (error.status == 0) session_->gateway.check();  // it may not have noticed yet that the line is away
  co_await net::sleep(pause_);
  pause_ = std::min(2 * pause_, longest);
  if (error.status == 0 && !*session_->is_connected) tries_ = 1;
  for (int waited = 0; waited < SECONDS_BETWEEN_TRIES_OFFLINE; ++waited) {
    if (*session_->is_connected || session_->is_over) break;
    co_await net::sleep(1s);
  }
}

net::Task<> catch_up(TaskContext session, std::chrono::seconds longest) {
  net::Queue<bool> told;
  session->gateway.when_caught_up([told]() mutable { told.push(true); });
  co_await net::within(longest, told.pop());
}

net::Task<ApiResult<std::string>> carry_out(TaskContext session, Request request, commands::Tries tries,
                                            std::shared_ptr<const routes::Rebase> rebase, std::string record,
                                            bool is_leaving) {
  constexpr std::chrono::seconds MOMENT = 10s;
  request.time_limit = 10s;
  const auto asked = std::chrono::steady_clock::now();
  const bool only_asks = request.method == Method::Get || request.method == Method::Post;
  const bool loses_nothing = only_asks || tries == commands::Tries::InAnyRun;  // by quitting
  const Errand errand = loses_nothing ? Errand() : session->events.errand();
  auto& changing = session->account->changing;
  if (record.empty()) record = record_of(request.path);
  const std::string source = !rebase ? record : rebase->record.empty() ? rebase->path : rebase->record;
  ++session->account->changes[record];
  auto turn = co_await changing[record].take();
  request.on_captcha = [&turn, then = std::move(request.on_captcha)] {  // other changes don't wait for the user
    turn.reset();
    if (then) then();
  };
  // A channel that copies its category's permissions also waits for those.
  const auto source_turn = source == record ? nullptr : co_await changing[source].take();
  if (is_leaving)
    co_await net::within(tries == commands::Tries::ForNow ? MOMENT - 2s : 60s,
                         last_words(session, record_of(request.path) + "/messages"));
  Repetition repetition(session);
  ApiResult<std::string> answer = discord::http::failed("couldn't reach Discord (no answer)");
  while (tries != commands::Tries::ForNow || std::chrono::steady_clock::now() - asked < MOMENT) {
    answer = rebase ? co_await save(session, request, rebase) : co_await session->api.execute(request);
    if (answer) co_return answer;
    const bool has_left = is_leaving && answer.error().code == discord::model::error_code::MISSING_ACCESS;
    if (has_left || (request.method == Method::Delete && is_gone(answer.error()))) co_return "null";
    if (!co_await repetition.follows(answer.error()) || tries == commands::Tries::OneAndPause) break;
  }
  co_return answer;
}

}
