#pragma once

#include <string>
#include <vector>

#include "base/result.h"

namespace platform {

// Without a shell: each argument arrives as it is. The program runs on by itself; the log tells when it fails.
Result<void> start_program(std::vector<std::string> arguments);

}
