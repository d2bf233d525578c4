#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

// For this library's own files.
namespace platform {

// "file:///tmp/a%20b" or "file://localhost/tmp/a%20b": "/tmp/a b". Also of mtp: and smb:. None: an address of
// something else.
std::optional<std::filesystem::path> path_of(std::string_view address);

}
