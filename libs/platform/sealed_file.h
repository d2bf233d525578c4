#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/files.h"

// Files that only this user can read, on this machine: their key lies with the desktop's secrets. Without that nothing
// is written and nothing found. The first use of the key may wait for the user to unlock those secrets.
namespace sealed_file {

bool write(const std::filesystem::path&, std::string_view bytes, files::Until = files::Until::Written);
std::optional<std::string> read(const std::filesystem::path&);  // none too when somebody has changed it
bool is_unlocked();                                             // the key is here: nothing waits any more
void forget_key();                                              // for the uninstaller

}
