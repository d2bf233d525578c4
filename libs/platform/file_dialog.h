#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "base/result.h"

// The desktop's own dialog for choosing files.
namespace file_dialog {

// Answered on another thread; cancelled: no files.
void open(const std::string& title, std::function<void(base::Result<std::vector<std::filesystem::path>>)> answered);

}
