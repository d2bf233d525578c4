#pragma once

#include <filesystem>

namespace run_log {

// Each run writes one file; the one before it is kept as talverno-previous.log.
void start();

void open_in(const std::filesystem::path& folder, bool test_window);

}
