#include "backend/tasks/account_settings.h"

#include "backend/events/session.h"
#include "base/log.h"
#include "discord/api/users.h"

namespace backend {

net::Task<> read_account_settings_task(TaskContext session) {
  auto settings = co_await discord::http::user_settings(session->api);
  if (!settings) {
    log::warn("talverno::backend", "settings: couldn't read account settings: {}", settings.error().text);
    co_return;
  }
  session->events.send(events::UserSettings{std::move(*settings)});
}

}
