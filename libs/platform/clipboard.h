#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/result.h"

// What is copied besides text.
namespace clipboard {

struct Copied {
  std::vector<std::filesystem::path> files;  // by a file manager
  std::string png;                           // a picture
};
Copied read();       // both empty: text, or nothing
bool offers_text();  // to be asked first: some programs hand out a picture as if it were text

Result<void> copy_picture(std::string png);  // there until something else is copied

// The cause to tell when no PNG can be made of a picture.
inline constexpr char NOT_CONVERTED[] =
    "The image or the text that was about to be transferred to/from the clipboard could not be converted to the "
    "appropriate format.";

}
