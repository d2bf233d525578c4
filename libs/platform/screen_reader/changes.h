#pragma once

#include "platform/screen_reader/objects.h"

namespace screen_reader {

// Tells the listeners what differs between two pictures; the later one is the program's.
void tell_changes(sd_bus*, Program&, const Picture& before);

}
