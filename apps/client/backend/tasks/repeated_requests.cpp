#include "backend/tasks/repeated_requests.h"

#include <algorithm>

#include "discord/routes/gone.h"

namespace backend {

using discord::http::ApiError, discord::http::Method, discord::routes::is_gone;
using namespace std::chrono_literals;

net::Task<bool> Repetition::follows(ApiError error) {
  constexpr int MOST_TRIES = 12;
  constexpr std::chrono::milliseconds LONGEST_PAUSE = 4s;
  constexpr int SECONDS_BETWEEN_TRIES_OFFLINE = 15;
  if (!error.leaves_open() || ++tries_ == MOST_TRIES) co_return false;
  co_await net::sleep(pause_);
  pause_ = std::min(2 * pause_, LONGEST_PAUSE);
  if (error.status == 0 && !session_->is_connected) tries_ = 1;
  for (int waited = 0; waited < SECONDS_BETWEEN_TRIES_OFFLINE; ++waited) {
    if (session_->is_connected || session_->is_over) break;
    co_await net::sleep(1s);
  }
  co_return true;
}

net::Task<> catch_up(TaskContext session, std::chrono::seconds longest) {
  net::Queue<bool> told;
  session->gateway.when_caught_up([told]() mutable { told.push(true); });
  co_await net::within(longest, told.pop());
}

net::Task<ApiResult<std::string>> carry_out(TaskContext session, discord::http::Request request,
                                            commands::Tries tries) {
  constexpr std::chrono::seconds MOMENT = 10s;
  request.time_limit = 10s;
  const auto asked = std::chrono::steady_clock::now();
  const auto turn = co_await session->account->changing[request.path].take();
  const bool only_asks = request.method == Method::Get || request.method == Method::Post;  // so quitting loses nothing
  const Errand errand = only_asks ? Errand() : session->events.errand();
  Repetition repetition(session);
  ApiResult<std::string> answer = discord::http::failed("couldn't reach Discord (no answer)");
  while (tries != commands::Tries::ForNow || std::chrono::steady_clock::now() - asked < MOMENT) {
    answer = co_await session->api.execute(request);
    if (answer) co_return answer;
    if (request.method == Method::Delete && is_gone(answer.error())) co_return "null";
    if (!co_await repetition.follows(answer.error()) || tries == commands::Tries::OneAndPause) break;
  }
  co_return answer;
}

}
