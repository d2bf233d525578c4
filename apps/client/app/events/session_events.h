#pragma once

#include "app/app.h"
#include "backend/events/local.h"
#include "backend/events/session.h"

namespace app {

// Reports about the connection. Dispatches are handled elsewhere.
void connection_changed(App&, const discord::gateway::Report&);

void login_refused(App&, const events::Unauthorized&);
void saved_login_read(App&, const events::SavedLogin&);
void login_replaced(App&, const events::LoginReplaced&);
void snapshot_read(App&, events::Snapshot&&);
void custom_status_expired(App&, const events::CustomStatusExpired&);

}
