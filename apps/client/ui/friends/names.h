#pragma once

#include <string>

#include "store/store.h"

namespace ui::friends {

// The nickname that the user gave them, else the name that they chose, else "Unknown".
std::string display_name(const store::Store&, store::Snowflake user);

}
