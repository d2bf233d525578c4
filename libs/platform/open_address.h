#pragma once

#include <functional>
#include <string>

// Opens a web address, a file or a folder with the program that the desktop has for it.
namespace platform {

void open_address(const std::string& address, std::function<void()> failed);  // `failed`: there is none; on any thread

}
