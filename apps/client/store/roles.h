#pragma once

#include "store/store.h"

namespace store {

// For dispatches and for the answers to changes. An unknown guild changes nothing.
void set_role(Store&, Snowflake guild, Role);  // replaces the one with its id, else adds it
void remove_role(Store&, Snowflake guild, Snowflake role);

}
