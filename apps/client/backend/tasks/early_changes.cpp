#include "backend/tasks/early_changes.h"

#include <algorithm>

namespace backend {
namespace {

using discord::http::ApiError, discord::http::Method;
using namespace std::chrono_literals;

bool is_gone(const ApiError& error) {
  return error.status == 404 && error.code.value_or(0) != 0;
}

}

bool may_be_carried_out(const ApiError& error) {
  return error.status == 0 || error.status >= 500;
}

net::Task<bool> Repetition::follows(ApiError error) {
  constexpr int MOST_TRIES = 12;
  constexpr std::chrono::milliseconds LONGEST_PAUSE = 4s;
  constexpr int SECONDS_BETWEEN_TRIES_OFFLINE = 15;
  if (!may_be_carried_out(error) || ++tries_ == MOST_TRIES) co_return false;
  co_await net::sleep(pause_);
  pause_ = std::min(2 * pause_, LONGEST_PAUSE);
  if (!session_->is_connected) tries_ = 1;
  for (int waited = 0; waited < SECONDS_BETWEEN_TRIES_OFFLINE; ++waited) {
    if (session_->is_connected || session_->is_over) break;
    co_await net::sleep(1s);
  }
  co_return true;
}

net::Task<ApiResult<void>> carry_out(TaskContext session, discord::http::Request request) {
  request.time_limit = 10s;
  const auto turn = co_await session->changing[request.path].take();
  Repetition repetition(session);
  while (true) {
    const auto answer = co_await session->api.execute(request);
    if (answer) co_return ApiResult<void>();
    const ApiError& error = answer.error();
    if (repetition.has_begun() && request.method == Method::Delete && is_gone(error)) co_return ApiResult<void>();
    if (!co_await repetition.follows(error)) co_return std::unexpected(error);
  }
}

}
