#include "backend/tasks/account_settings.h"

#include "backend/events/session.h"
#include "backend/tasks/repeated_requests.h"
#include "base/log.h"
#include "discord/api/users.h"

namespace backend {

// Until the settings are there, others are told of no status and no game: the user may be invisible.
net::Task<> read_account_settings_task(TaskContext session) {
  Repetition repetition(session);
  auto settings = co_await discord::http::user_settings(session->api);
  while (!settings && co_await repetition.follows(settings.error()))
    settings = co_await discord::http::user_settings(session->api);
  const bool has_none = !settings && settings.error().status == 404 && settings.error().code;
  if (has_none) settings.emplace();
  if (!settings) {
    log::warn("talverno::backend", "settings: couldn't read account settings: {}", settings.error().text);
    co_return;
  }
  session->events.send(events::UserSettings{std::move(*settings)});
}

}
