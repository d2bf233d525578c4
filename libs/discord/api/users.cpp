#include "discord/api/users.h"

#include "discord/api/send_route.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/settings.h"

namespace discord::http {

net::Task<ApiResult<settings_proto::UserSettings>> user_settings(ApiClient api) {
  const auto answer = co_await send(api, routes::settings_record(routes::SettingsRecord::Account));
  if (!answer) co_return std::unexpected(answer.error());
  const json::Value& record = (*answer)["settings"];
  auto settings =
      record.kind() == json::Kind::Text ? settings_proto::decode_user_settings_base64(record.text()) : std::nullopt;
  if (!settings) co_return failed("couldn't decode Discord settings");
  co_return std::move(*settings);
}

net::Task<ApiResult<void>> logout(ApiClient api) {
  return send(std::move(api), routes::log_out());
}

}
