#pragma once

#include "demo/world.h"

namespace demo {

// Others write in "general" from time to time, and edit or delete what they wrote. Never ends by itself.
net::Task<> message_generator_task(WorldRef);

}
