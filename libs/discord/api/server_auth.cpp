#include "discord/api/server_auth.h"

#include "base/json/parse.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "discord/api/server.h"
#include "net/http_client.h"
#include "net/strangers.h"

namespace discord {
namespace {

struct Form {
  const char* route;
  json::Value body;
};

Form form_of(const server::Login& login) {
  return {"login", json::object({{"login", login.login}, {"password", login.password}})};
}
Form form_of(const server::Registration& registration) {
  json::Value body = json::object({{"email", registration.email},
                                   {"username", registration.username},
                                   {"password", registration.password},
                                   {"consent", true}});
  if (!registration.birthday.empty()) body.set("date_of_birth", registration.birthday);
  return {"register", std::move(body)};
}

}

net::Task<ApiResult<std::string>> custom_server_auth(std::variant<server::Login, server::Registration> who,
                                                     std::string address, std::optional<model::CaptchaAnswer> captcha) {
  const auto base = server::normalised(address);
  if (!base) co_return std::unexpected(base::Error{"Use an https address"});
  const Form form = std::visit([](const auto& login) { return form_of(login); }, who);
  net::HttpRequest request{.method = "POST",
                           .url = *base + "/api/v9/auth/" + form.route,
                           .headers = {{"Content-Type", "application/json"}},
                           .body = std::make_shared<std::string>(to_text(form.body)),
                           .time_limit = std::chrono::seconds(30),
                           .stay_on_host = true};
  std::ranges::move(http::captcha_headers(captcha), std::back_inserter(request.headers));
  const auto answer = co_await net::HttpClient("TalVerno").send(std::move(request));
  if (!answer) {
    log::warn("discord::http", "login: no answer ({})", answer.error().text);
    co_return std::unexpected(base::Error{answer.error().text == net::RUN_BY_STRANGER
                                              ? net::RUN_BY_STRANGER
                                              : "Couldn't reach that server. Check its address and your network."});
  }
  const auto body = json::parse(answer->body);
  if (!body || body->kind() != json::Kind::Object)
    // If the server is down, a proxy before it may answer with a web page.
    co_return std::unexpected(base::Error{answer->status >= 500 ? "The server isn't working right now. Try again later."
                                                                : "This address isn't a Talvern server's"});
  if (answer->status < 200 || answer->status > 299) {
    http::ApiError refusal({body->has("message") ? http::api_error_text(*body) : "The server refused the request"},
                           answer->status);
    refusal.captcha = model::parse_captcha_request(answer->body);
    co_return std::unexpected(refusal);
  }
  const std::string_view token = (*body)["token"].text();
  const char* problem = (*body)["mfa"].boolean()
                            ? "This account asks for a two-factor code, which can't be entered here"
                            : "Unexpected answer from the server";
  if (token.empty()) co_return std::unexpected(http::ApiError({problem}, answer->status));
  co_return std::string(token);
}

}
