/*
 * Decides whether a request must first solve a captcha. An empty result lets the request go on;
 * otherwise the caller gets the demand to send back in place of the route's answer.
 */
#include "discord/testing/captcha.h"

#include <algorithm>

namespace discord::testing {

std::optional<Answer> captcha_demand(const Call& call, std::string_view pattern) {
  constexpr std::string_view GUARDED[] = {"POST /channels/:/messages",
                                          "PUT /users/@me/relationships/:",
                                          "POST /users/@me/relationships",
                                          "POST /invites/:",
                                          "POST /guilds",
                                          "POST /users/@me/channels",
                                          "POST /auth/login",
                                          "POST /auth/register"};
  constexpr char RQTOKEN[] = "test-rqtoken", SESSION[] = "test-session";
  // The settings live in the world's state, so a test can switch the demand on while the server
  // runs.
  const auto& captchas = call.world.state<Captchas>();
  if (!captchas.are_demanded) return {};
  // The comparison is with the route's pattern, not the actual path, so one entry covers a route
  // for any id. The method counts too: reading messages isn't guarded.
  if (std::ranges::find(GUARDED, call.request.method + ' ' + std::string(pattern)) == std::end(GUARDED)) return {};
  const auto header = [&](const char* name) { return net::find_header(call.request.headers, name); };
  // All three headers must match. The right solution without the token and session of the demand
  // below gets the demand again.
  if (header("x-captcha-key") == CAPTCHA_SOLUTION && header("x-captcha-rqtoken") == RQTOKEN &&
      header("x-captcha-session-id") == SESSION)
    return {};
  return ok(json::object({{"captcha_key", json::list({"captcha-required"})},
                          {"captcha_sitekey", "test-key"},
                          {"captcha_service", captchas.service},
                          {"captcha_rqdata", "test-rqdata"},
                          {"captcha_rqtoken", RQTOKEN},
                          {"captcha_session_id", SESSION}}),
            400);
}

}
