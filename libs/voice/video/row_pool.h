#pragma once

#include <cstdint>
#include <functional>

namespace voice::video {

using Rows = std::function<void(uint32_t first, uint32_t end)>;

// Calls `work` for every band of 16 rows and returns when all are done. The bands of a picture of 320 x 240 or more
// are shared with the threads of one lasting pool; any number of threads may call at once.
void for_rows(uint32_t width, uint32_t height, const Rows& work);

}
