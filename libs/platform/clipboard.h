#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

namespace clipboard {

// One of them, or nothing.
struct Copied {
  std::vector<std::filesystem::path> files;  // by a file manager
  std::string picture, picture_name;         // the bytes of its file; "image.jpg"
  std::string text;
};

// Waits for the program that holds the clipboard, a minute at most: not for the interface thread. None: it gave no
// answer.
std::optional<Copied> read();

Result<void> copy_picture(std::string png);  // there until something else is copied

// The cause to tell when no PNG can be made of a picture.
inline constexpr char NOT_CONVERTED[] =
    "The image or the text that was about to be transferred to/from the clipboard could not be converted to the "
    "appropriate format.";

}
