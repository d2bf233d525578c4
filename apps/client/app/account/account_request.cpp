/*
 * Sends account requests that the service may answer with a demand for MFA, and keeps the latest
 * one so that it can go again with the user's answer. Forgetting it makes a later confirmation do
 * nothing, and a new request takes its place.
 */
#include "app/account/account_request.h"

#include <optional>

#include "backend/commands/requests.h"
#include "backend/link.h"

namespace app {
namespace {

struct LatestRequest {
  std::optional<commands::HttpRequest> request;
};

void send(App& app, std::optional<commands::MfaAnswer> typed, Answered answered) {
  const auto& latest = app.state<LatestRequest>();
  if (!latest.request) return;
  commands::HttpRequest request = *latest.request;
  // Each sending gets a key of its own, which leads the reply to this attempt's callback. The kept
  // request stays without one.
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
