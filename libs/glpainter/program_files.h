#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

namespace glpainter {

// Linked shader programs, kept from run to run. A run that finds them doesn't need the driver's compiler, which takes
// several megabytes, and longer than the first frame. The OpenGL context must be current.
class ProgramFiles {
 public:
  explicit ProgramFiles(std::filesystem::path folder);  // empty: nothing is kept

  // 0: there is none from these sources and this driver, or the driver refuses it.
  uint32_t load(std::string_view name, std::string_view sources) const;
  void keep(std::string_view name, std::string_view sources, uint32_t program) const;

 private:
  std::filesystem::path folder_;
};

}
