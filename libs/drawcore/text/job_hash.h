#pragma once

#include <cstdint>
#include <string_view>

#include "drawcore/text/text_job.h"

namespace drawcore::text {

// The hash that `job` would have with this text. So a text can be looked up without copying it into a job.
uint64_t hash(std::string_view text, const TextJob& job);

}
