#pragma once

#include <string>

#include "app/app.h"

namespace app {

// A link, a file or a folder, with the desktop's program for it. Without one, the user reads `failure`.
void open_address(App&, const std::string& address, const char* failure);

}
