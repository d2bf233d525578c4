/*
 * Plays one account change through both rounds: the service's demand for MFA and the repeated
 * request with the code. The callback notes for each reply whether it was a demand, which gives
 * true and then false.
 */
#include <doctest/doctest.h>

#include "app/account/account_request.h"
#include "backend/events/requests.h"
#include "testing/client.h"

using backend::commands::HttpRequestWithMfa;

TEST_CASE("account request: it goes once more with the code that the service wanted") {
  testing::Client client;
  std::vector<bool> demands;
  const auto answered = [&](app::App&, const ApiResult<json::Value>& answer) {
    demands.push_back(answer->has("__mfa"));
  };
  // Nothing has been sent yet, so there is no request to repeat.
  app::confirm_account_request(client.app, {}, answered);
  CHECK_FALSE(client.has_sent<HttpRequestWithMfa>());

  app::send_account_request(client.app, {.method = discord::http::Method::Patch, .path = "/users/@me"}, answered);
  const auto first = client.sent<HttpRequestWithMfa>();
  client.receive(app::events::RequestDone{first.request.key, json::object({{"__mfa", json::object({})}})});
  app::confirm_account_request(client.app, {.ticket = "t", .mfa_type = "totp", .data = "123456"}, answered);
  const auto second = client.sent<HttpRequestWithMfa>();
  // The caller gave just the code this time, so the path must come from the kept request.
  CHECK(second.request.path == "/users/@me");
  CHECK(second.answer->data == "123456");
  client.receive(app::events::RequestDone{second.request.key, json::Value()});
  CHECK(demands == std::vector{true, false});
}
