#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

// The fonts that are installed on this machine.
namespace system_fonts {

struct Face {
  std::filesystem::path file;
  uint32_t index = 0;  // in a collection
  int weight = 400;    // as CSS counts
  bool italic = false;
  std::vector<std::string> families;
};

// Slow, so call it on a thread of its own. `own_folder` is searched beside the desktop's folders.
std::vector<Face> installed_faces(const std::filesystem::path& own_folder);

// The face that CSS font matching picks. `family` mustn't be empty.
const Face& best_face(std::span<const Face> family, int weight, bool italic);

}
