#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

#include <fmt/format.h>

namespace decoding::testing {

inline std::string text_at(const std::filesystem::path& path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();  // which bears that the process ends meanwhile
  return text.str();
}

// The decoder processes that this parent has started.
inline std::vector<pid_t> children_of(pid_t parent) {
  std::vector<pid_t> found;
  for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
    const std::string status = text_at(entry.path() / "status");
    if (status.contains(fmt::format("\nPPid:\t{}\n", parent)) && status.contains("talverno-decode"))
      found.push_back(std::stoi(entry.path().filename()));
  }
  return found;
}

}
