#pragma once

#include <vector>

#include "store/channels.h"

namespace store {

// The channel's threads that aren't archived, newest first.
std::vector<const Channel*> active_threads_of(const Store&, Snowflake parent);

}
