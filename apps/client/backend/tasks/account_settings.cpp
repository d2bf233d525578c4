#include "backend/tasks/account_settings.h"

#include "backend/events/session.h"
#include "base/log.h"
#include "discord/api/users.h"
#include "services/presence/account_status.h"
#include "services/presence/presence.h"

namespace backend {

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
