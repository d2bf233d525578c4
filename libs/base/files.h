#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace files {

using Path = std::filesystem::path;

// None: it is missing or unreadable. What couldn't be read is set aside before another file takes its place.
std::optional<std::string> read(const Path&);

// The whole file or, when the program ends in between, the old one. Makes missing folders; other users can't read it.
// A power cut may leave an empty file.
bool replace(const Path&, std::string_view bytes);

// Replaces a file of the interface that can't be fetched again, such as settings. It returns at once: a thread waits
// for the disk, and so does the program's end. read() knows the new bytes already.
void keep(const Path&, std::string bytes);
void wait_until_kept();
bool wait_until_kept(const Path&);  // false: the disk hasn't taken it

// Tries again what a full disk didn't take, and tells why a kept file couldn't be written last time: "No space left on
// device". None: all are kept, or on their way.
std::optional<std::string> retry_unkept();

// Keeps a file beside the next one of its name, as NAME.unreadable.
void set_aside(const Path&);

// True when nothing is left there. Links are removed, not followed.
bool remove_tree(const Path&);

// What a program that was killed had begun to write in that folder.
void remove_unfinished(const Path& folder);

}
