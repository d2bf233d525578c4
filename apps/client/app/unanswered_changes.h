#pragma once

#include "app/app.h"

namespace app {

bool has_unanswered_changes(App&);  // of those that show before the server agrees: app::change

}
