#pragma once

#include "store/as_of.h"
#include "store/store.h"

namespace store {

// For dispatches and for the answers to changes. An unknown guild changes nothing.
void set_role(Store&, Snowflake guild, Role, AsOf);  // replaces the one with its id, else adds it
void remove_role(Store&, Snowflake guild, Snowflake role, AsOf);

}
