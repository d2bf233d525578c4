#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

namespace clipboard {

// One of them, or nothing.
struct Copied {
  std::vector<std::filesystem::path> files;  // by a file manager
  std::string png;                           // a picture
  std::string text;
};

// Waits for the program that holds the clipboard, ten seconds at most: not for the interface thread.
Copied read();

// What came with the paste event of this frame. For the interface thread alone.
Copied& pasted();

Result<void> copy_picture(std::string png);  // there until something else is copied

// The cause to tell when no PNG can be made of a picture.
inline constexpr char NOT_CONVERTED[] =
    "The image or the text that was about to be transferred to/from the clipboard could not be converted to the "
    "appropriate format.";

}
