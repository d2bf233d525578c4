#pragma once

#include <string>

// Opens a web address, a file or a folder with the program that the desktop has for it. False: there is none.
namespace platform {

bool open_address(const std::string& address);

}
