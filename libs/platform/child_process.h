#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace platform {

// Starts the program without a shell, so each argument arrives as it is. Doesn't wait for its end. If the program
// fails, that is logged, and unless it had run for a while, `failed` is called on another thread. Every user of the
// machine can read its arguments, so pass private data as `input`. Then its output is lost, except for what `failed`
// gets.
Result<void> start_program(std::vector<std::string> arguments, std::optional<std::string_view> input = {},
                           std::function<void(const base::Error&)> failed = {});

// Waits for the program and returns its exit code, or 128 plus the signal that ended it. After the limit it is killed.
// `errors` gets its standard error, even if the disk is full.
Result<int> run_program(std::vector<std::string> arguments, std::optional<std::chrono::milliseconds> limit = {},
                        std::string* errors = nullptr);

}
