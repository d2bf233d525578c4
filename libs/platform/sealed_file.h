#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Files that only this user can read, on this machine: their key lies with the desktop's secrets. Without that nothing
// is written and nothing found, which doesn't mean that there is nothing: the secrets may be opened later.
namespace sealed_file {

bool is_unlocked();  // the key is here

// These wait a few seconds at most for the first look for the key. It goes on by itself until the secrets are open, and
// asks nobody for their password.
bool write(const std::filesystem::path&, std::string_view bytes);
bool keep(const std::filesystem::path&, std::string_view bytes);  // as files::keep
std::optional<std::string> read(const std::filesystem::path&);    // none too when somebody has changed it

void forget_key();  // for the uninstaller

}
