#include "app/account/account_request.h"

#include <optional>

#include "backend/link.h"

namespace app {
namespace {

struct LatestRequest {
  std::optional<commands::HttpRequest> request;
};

commands::HttpRequest command_for(const routes::Call& call, std::string key = {}) {
  return {std::move(key), call.method, call.path, call.body ? std::optional(*call.body) : std::nullopt};
}

void send(App& app, std::optional<commands::MfaAnswer> typed, Answered answered) {
  const auto& latest = app.state<LatestRequest>();
  if (!latest.request) return;
  commands::HttpRequest request = *latest.request;
  request.key = answer_key(app, std::move(answered));
  send_command(app.link(), commands::HttpRequestWithMfa{std::move(request), std::move(typed)});
}

}

void send_account_request(App& app, const routes::Call& call, Answered answered) {
  app.state<LatestRequest>() = {command_for(call)};
  send(app, {}, std::move(answered));
}

void confirm_account_request(App& app, commands::MfaAnswer typed, Answered answered) {
  send(app, std::move(typed), std::move(answered));
}

void forget_account_request(App& app) {
  app.state<LatestRequest>() = {};
}

void request_raw(App& app, const routes::Call& call, Answered answered) {
  send_command(app.link(), commands::HttpRequestRaw{command_for(call, answer_key(app, std::move(answered)))});
}

}
