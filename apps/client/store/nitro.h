#pragma once

#include "store/as_of.h"

namespace store {

// Any tier. The user's record may lag behind a new subscription, so one that is known to be running counts too.
bool has_nitro(const Store&);
void set_nitro_subscription(Store&, bool is_running, AsOf);

}
