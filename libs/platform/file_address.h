#pragma once

#include <filesystem>
#include <optional>
#include <string_view>

// For this library's own files.
namespace platform {

// "file:///tmp/a%20b" or "file://localhost/tmp/a%20b": "/tmp/a b". Also for mtp: and smb:. None: the address isn't that
// of a file.
std::optional<std::filesystem::path> path_of(std::string_view address);

}
