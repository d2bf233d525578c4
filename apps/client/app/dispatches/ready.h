#pragma once

#include "app/app.h"
#include "backend/events/session.h"
#include "store/as_of.h"

namespace json {
class Reader;
}

namespace app {

void ready_read(App&, backend::events::Ready&&);
void own_user_changed(App&, json::Reader&, store::AsOf);  // on another device

}
