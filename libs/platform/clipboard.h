#pragma once

#include <filesystem>
#include <string>
#include <vector>

// What another program has copied, besides text.
namespace clipboard {

struct Copied {
  std::vector<std::filesystem::path> files;  // by a file manager
  std::string png;                           // a picture
};
Copied read();  // both empty: text, nothing, or this program's own

}
