#pragma once

#include "app/app.h"
#include "backend/events/requests.h"

namespace app {

void error_toast(App&, const events::ErrorToast&);
void long_wait(App&, const events::LongWait&);

}
