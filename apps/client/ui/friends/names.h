#pragma once

#include <string>

#include "store/store.h"

namespace ui::friends {

// The nickname one gave them, else the name they chose, else "Unknown".
std::string display_name(const store::Store&, store::Snowflake user);

}
