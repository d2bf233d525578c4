#pragma once

#include <string>

#include "app/app.h"

namespace app {

// Opens a link, a file or a folder with the desktop's program for it. If there is none, a toast shows `failure`.
void open_address(App&, const std::string& address, const char* failure);

}
