#pragma once

#include "backend/commands/requests.h"
#include "backend/task_context.h"

namespace backend {

// Whether and when to send something again that may be repeated.
class Repetition {
 public:
  explicit Repetition(TaskContext session) : session_(std::move(session)) {}

  // Whether to try again: yes while nobody knows if the service has accepted it, and for as long as there is no
  // connection. False: it was refused, or has failed too often.
  net::Task<bool> follows(discord::http::ApiError);
  // Waits before the next try; without a connection, up to 15 seconds longer. Each pause is twice as long as the last,
  // up to `longest`.
  net::Task<> pause(discord::http::ApiError, std::chrono::milliseconds longest = std::chrono::seconds(4));

 private:
  TaskContext session_;
  int tries_ = 0;  // on one connection
  std::chrono::milliseconds pause_{250};
};

constexpr std::chrono::seconds LONGEST_DOUBT{20};  // until what was sent without an answer counts as failed

// Returns once the gateway has reported all that there is by now, or after that time.
net::Task<> catch_up(TaskContext, std::chrono::seconds longest);

// For a request that says how something should be, so that it can be repeated. Requests that change one record are sent
// in their order. Deleting what somebody else has deleted meanwhile succeeds, and so does leaving a conversation twice.
net::Task<ApiResult<std::string>> carry_out(TaskContext, discord::http::Request,
                                            commands::Tries = commands::Tries::UntilAnswered,
                                            std::shared_ptr<const routes::Rebase> = {}, std::string record = {},
                                            bool is_leaving = false);

}
