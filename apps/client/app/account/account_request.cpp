#include "app/account/account_request.h"

#include <optional>

#include "backend/link.h"

namespace app {
namespace {

struct LatestRequest {
  std::optional<commands::HttpRequest> request;
  Answered answered;
};

void send(App& app, std::optional<commands::MfaAnswer> typed) {
  const auto& latest = app.state<LatestRequest>();
  if (!latest.request) return;
  commands::HttpRequest request = *latest.request;
  request.key = answer_key(app, latest.answered);
  send_command(app.link(), commands::HttpRequestWithMfa{std::move(request), std::move(typed)});
}

}

void send_account_request(App& app, const routes::Call& call, Answered answered) {
  commands::HttpRequest request{.method = call.method, .path = call.path};
  if (call.body) request.body = *call.body;
  app.state<LatestRequest>() = {std::move(request), std::move(answered)};
  send(app, {});
}

void confirm_account_request(App& app, commands::MfaAnswer typed) {
  send(app, std::move(typed));
}

}
