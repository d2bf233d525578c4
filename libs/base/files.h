#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace files {

using Path = std::filesystem::path;

// None: the file is missing or unreadable. An unreadable file is set aside before a new one replaces it.
std::optional<std::string> read(const Path&);

// Writes the whole file. If the program ends in between, the old one stays; a power cut may leave an empty one. Makes
// missing folders. Other users can't read the file.
bool replace(const Path&, std::string_view bytes);

// Replaces a file that can't be fetched again, such as settings. Returns at once: a thread waits for the disk, and so
// does the program's end. read() returns the new bytes from now on.
void keep(const Path&, std::string bytes);
void wait_until_kept();
bool wait_until_kept(const Path&);  // false: the file couldn't be written

// Tries again to write files that a full disk refused. Returns why one of them failed last time: "No space left on
// device". None: all are written, or on their way.
std::optional<std::string> retry_unkept();

// Renames a file to NAME.unreadable, so that the next one of its name doesn't overwrite it.
void set_aside(const Path&);

// True when nothing is left there. Links are removed, not followed.
bool remove_tree(const Path&);

// Removes half-written files that a killed program has left in that folder.
void remove_unfinished(const Path& folder);

}
