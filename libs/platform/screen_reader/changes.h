#pragma once

#include "platform/screen_reader/objects.h"

namespace screen_reader {

// Reports to the listeners what differs between `before` and the program's current picture.
void tell_changes(sd_bus*, Program&, const Picture& before);

}
