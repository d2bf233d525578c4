#pragma once

#include <cstdint>
#include <string_view>

#include "drawcore/text/text_job.h"

namespace drawcore::text {

// As if `job` had this text: lets a text be looked up that was never copied into a job.
uint64_t hash(std::string_view text, const TextJob& job);

}
