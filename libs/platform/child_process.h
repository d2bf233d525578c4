#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace platform {

// Starts the program without a shell, so each argument arrives as it is. It runs on by itself. When it fails, the log
// tells so, and unless it had run for a while, `failed` hears of it on another thread. Every user of the machine can
// read its arguments: what is private is its `input`, and then its output is lost, but for what `failed` is told.
Result<void> start_program(std::vector<std::string> arguments, std::optional<std::string_view> input = {},
                           std::function<void(const base::Error&)> failed = {});

// Waits for its exit code, or 128 plus the signal that ended it. It is killed when the limit has passed. `errors` gets
// its standard error, also on a full disk.
Result<int> run_program(std::vector<std::string> arguments, std::optional<std::chrono::milliseconds> limit = {},
                        std::string* errors = nullptr);

}
