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

net::Task<ApiResult<void>> carry_out(TaskContext session, discord::http::Request request) {
  constexpr int MOST_TRIES = 12;  // on one connection
  constexpr std::chrono::milliseconds LONGEST_PAUSE = 4s;
  constexpr int SECONDS_BETWEEN_TRIES_OFFLINE = 15;
  request.time_limit = 10s;
  const auto turn = co_await session->changing[request.path].take();
  bool is_repeated = false;
  std::chrono::milliseconds pause = 250ms;
  for (int tries = 1;; ++tries) {
    const auto answer = co_await session->api.execute(request);
    if (answer) co_return ApiResult<void>();
    const ApiError& error = answer.error();
    if (is_repeated && request.method == Method::Delete && is_gone(error)) co_return ApiResult<void>();
    if (!may_be_carried_out(error) || tries == MOST_TRIES) co_return std::unexpected(error);
    is_repeated = true;
    co_await net::sleep(pause);
    pause = std::min(2 * pause, LONGEST_PAUSE);
    if (!session->is_connected) tries = 0;
    for (int waited = 0; waited < SECONDS_BETWEEN_TRIES_OFFLINE; ++waited) {
      if (session->is_connected || session->is_over) break;
      co_await net::sleep(1s);
    }
  }
}

}
