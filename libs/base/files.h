#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace files {

using Path = std::filesystem::path;

std::optional<std::string> read(const Path&);  // none: missing or unreadable

// The whole file or, when the program ends in between, the old one. Makes missing folders; other users can't read it.
bool replace(const Path&, std::string_view bytes);

// True when nothing is left there. Links are removed, not followed.
bool remove_tree(const Path&);

}
