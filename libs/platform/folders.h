#pragma once

#include <filesystem>

// The product's own folders of the user who runs it. Empty when the user has no home; not made here.
namespace folders {

std::filesystem::path config();   // settings and accounts
std::filesystem::path cache();    // what can be fetched again
std::filesystem::path runtime();  // sockets; gone after the session

std::filesystem::path shared_data();     // not ours alone: the desktop finds menu entries and icons below it
std::filesystem::path shared_runtime();  // where other programs look for sockets; empty: the session has none

}
