#pragma once

#include <cstdint>
#include <filesystem>
#include <string_view>

namespace glpainter {

// Linked programs, kept from run to run. A run that finds its programs never wakes the driver's compiler, which takes
// longer than the first frame and several megabytes. Needs the context to be current.
class ProgramFiles {
 public:
  explicit ProgramFiles(std::filesystem::path folder);  // empty: nothing is kept

  // 0: none was kept of these sources and by this driver, or the driver refuses it.
  uint32_t load(std::string_view name, std::string_view sources) const;
  void keep(std::string_view name, std::string_view sources, uint32_t program) const;

 private:
  std::filesystem::path folder_;
};

}
