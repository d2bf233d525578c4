#pragma once

#include "backend/commands/requests.h"
#include "backend/task_context.h"

namespace backend {

// Whether and when to send something again that may be repeated.
class Repetition {
 public:
  explicit Repetition(TaskContext session) : session_(std::move(session)) {}

  // As long as nobody knows whether the service took it, for as long as there is no connection. False: it has refused,
  // or failed too often.
  net::Task<bool> follows(discord::http::ApiError);
  // Until the next try, which the connection's return brings forward. Each pause is twice as long as the last, up to
  // `longest`.
  net::Task<> pause(discord::http::ApiError, std::chrono::milliseconds longest = std::chrono::seconds(4));

 private:
  TaskContext session_;
  int tries_ = 0;  // on one connection
  std::chrono::milliseconds pause_{250};
};

constexpr std::chrono::seconds LONGEST_DOUBT{20};  // until what was sent without an answer counts as failed

// Returns once the gateway has told of all that there is by now, or after that time.
net::Task<> catch_up(TaskContext, std::chrono::seconds longest);

// For a request that says how something shall be, so that it may be repeated. Those that change one record go in their
// order. Deleting what somebody else has deleted meanwhile succeeds, and so does leaving a conversation twice.
net::Task<ApiResult<std::string>> carry_out(TaskContext, discord::http::Request,
                                            commands::Tries = commands::Tries::UntilAnswered,
                                            std::shared_ptr<const routes::Rebase> = {}, std::string record = {},
                                            bool is_leaving = false);

}
