#pragma once

#include <filesystem>

// This program's folders for the user who runs it. Empty if the user has no home folder. These functions don't create
// them.
namespace folders {

std::filesystem::path config();   // settings and accounts
std::filesystem::path cache();    // what can be fetched again
std::filesystem::path runtime();  // sockets; deleted after the session

std::filesystem::path shared_data();     // of all programs: the desktop finds menu entries and icons in it
std::filesystem::path shared_runtime();  // where other programs look for sockets; empty: the session has none

}
