#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

// Encrypted files that only this user can read, on this machine. Their key is kept with the desktop's secrets. Without
// the key nothing is written, and existing files aren't found until the secrets are unlocked.
namespace sealed_file {

bool is_unlocked();  // the key is known

// The first of these calls waits a few seconds at most for the key. The search for it goes on in the background until
// the secrets are unlocked, and never asks the user for their password.
bool write(const std::filesystem::path&, std::string_view bytes);
bool keep(const std::filesystem::path&, std::string_view bytes);  // like files::keep
std::optional<std::string> read(const std::filesystem::path&);    // also none if somebody else has changed the file

void forget_key();  // for the uninstaller

}
