#include "discord/api/users.h"

#include <fmt/format.h>

#include "discord/settings_proto/settings.h"

namespace discord::http {

using model::Snowflake;

namespace {

ApiResult<void> without_body(const ApiResult<std::string>& answer) {
  if (!answer) return std::unexpected(answer.error());
  return {};
}

}

net::Task<ApiResult<json::Value>> open_dm(ApiClient api, Snowflake user) {
  return api.send(Method::Post, "/users/@me/channels", json::object({{"recipients", json::list({user})}}));
}

net::Task<ApiResult<model::UserProfile>> user_profile(ApiClient api, Snowflake user, std::optional<Snowflake> guild) {
  Request request;
  request.path =
      fmt::format("/users/{}/profile?with_mutual_guilds=true&with_mutual_friends=true&with_mutual_friends_count=true",
                  to_string(user));
  if (guild) request.path += "&guild_id=" + to_string(*guild);
  co_return read_answer<model::UserProfile>(co_await api.execute(std::move(request)));
}

net::Task<ApiResult<settings_proto::UserSettings>> user_settings(ApiClient api) {
  const auto answer = co_await api.send(Method::Get, "/users/@me/settings-proto/1");
  if (!answer) co_return std::unexpected(answer.error());
  const json::Value& record = (*answer)["settings"];
  auto settings =
      record.kind() == json::Kind::Text ? settings_proto::decode_user_settings_base64(record.text()) : std::nullopt;
  if (!settings) co_return failed("couldn't decode Discord settings");
  co_return std::move(*settings);
}

net::Task<ApiResult<void>> put_relationship(ApiClient api, Snowflake user, std::string location,
                                            std::optional<model::CaptchaAnswer> captcha, bool confirm_stranger) {
  Request request{Method::Put, "/users/@me/relationships/" + to_string(user), json::object({}), {}};
  if (confirm_stranger) request.body->set("confirm_stranger_request", true);
  request.headers = captcha_headers(captcha);
  request.headers.insert(request.headers.begin(), context_properties_header(location));
  co_return without_body(co_await api.execute(std::move(request)));
}

net::Task<ApiResult<void>> logout(ApiClient api) {
  Request request{Method::Post, "/auth/logout", json::object({}), {}};
  co_return without_body(co_await api.execute(std::move(request)));
}

}
