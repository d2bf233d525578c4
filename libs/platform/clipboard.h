#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

namespace clipboard {

// Either files, a picture or a text, or nothing.
struct Copied {
  std::vector<std::filesystem::path> files;  // copied in a file manager
  std::string picture, picture_name;         // the bytes of its file; "image.jpg"
  std::string text;
};

// Waits for the program that holds the clipboard, a minute at most: don't call it on the interface thread. None: it
// gave no answer.
std::optional<Copied> read();

Result<void> copy_picture(std::string png);  // it stays there until something else is copied

// The reason to show if a picture can't be converted to PNG.
inline constexpr char NOT_CONVERTED[] =
    "The image or the text that was about to be transferred to/from the clipboard could not be converted to the "
    "appropriate format.";

}
