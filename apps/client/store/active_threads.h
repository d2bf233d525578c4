#pragma once

#include <vector>

#include "store/channels.h"

namespace store {

// Of threads_of those that aren't archived, newest first.
std::vector<const Channel*> active_threads_of(const Store&, Snowflake parent);

}
