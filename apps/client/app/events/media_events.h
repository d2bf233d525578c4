#pragma once

#include "app/app.h"
#include "backend/events/media.h"

namespace app {

void bytes_served(App&, const events::BytesServed&);

}
