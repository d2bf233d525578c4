#include "backend/tasks/account_settings.h"

#include "backend/events/session.h"
#include "backend/tasks/repeated_requests.h"
#include "base/log.h"
#include "discord/api/users.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/settings.h"
#include "services/presence/account_status.h"
#include "services/presence/presence.h"

namespace backend {
namespace {

using discord::http::ApiResult;

// Nobody else may have changed the settings between reading and writing: then the service throws the change away.
net::Task<ApiResult<bool>> write_status(discord::http::ApiClient api, commands::PresenceUpdate wanted) {
  const auto settings = co_await discord::http::user_settings(api);
  if (!settings) co_return std::unexpected(settings.error());
  const auto changed = discord::settings_proto::status_update(settings->fields, wanted.status, wanted.custom_status);
  if (!changed) co_return discord::http::failed(changed.error().text);
  const auto answer = co_await send(
      api, routes::change_settings_record(routes::SettingsRecord::Account, *changed, settings->data_version));
  if (!answer) co_return std::unexpected(answer.error());
  co_return !(*answer)["out_of_date"].truth();
}

}

// The status shows already, so it is saved as soon as there is a connection.
net::Task<> save_status_task(TaskContext session, commands::PresenceUpdate wanted) {
  const auto turn = co_await session->changing["status"].take();
  for (Repetition repetition(session);;) {
    auto written = co_await write_status(session->api, wanted);
    if (written && !*written) written = co_await write_status(session->api, wanted);
    if (written && !*written) written = discord::http::failed("another client changed the settings at the same time");
    if (written) co_return;
    if (!co_await repetition.follows(written.error()))
      co_return tell_failure(*session, "Couldn't save your status: {e}", written.error());
  }
}

net::Task<> read_account_settings_task(TaskContext session, presence::Presence& presence) {
  auto settings = co_await discord::http::user_settings(session->api);
  if (!settings) {
    log::warn("talverno::backend", "settings: couldn't read account settings: {}", settings.error().text);
    co_return;
  }
  if (session->is_over) co_return;
  presence.set_and_send(presence::from_settings(*settings, nullptr));
  session->events.send(events::UserSettings{std::move(*settings)});
}

}
