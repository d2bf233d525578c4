#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/result.h"

// The desktop's own dialog for choosing files.
namespace file_dialog {

// Answered on another thread; cancelled: no files.
using Answered = std::function<void(base::Result<std::vector<std::filesystem::path>>)>;

struct Wanted {
  bool several = true;
  std::string kind{};                     // what the dialog calls the extensions
  std::vector<std::string> extensions{};  // without the dot; none: any file
};
void open(const std::string& title, Answered, const Wanted& = {});
void save(const std::string& title, const std::string& file_name, Answered);  // where to: one file

}
