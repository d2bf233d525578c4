#pragma once

#include <cstddef>
#include <string_view>

#include "base/result.h"
#include "toolkit/images.h"

// A file of a few kilobytes can hold a picture of 256 MB. These limits bound what is decoded at once, and how much of
// it is kept.
namespace net_images {

inline constexpr size_t FEWEST_KEPT_PIXELS = 256 * 256, MOST_KEPT_PIXELS = 4096 * 4096;

// Enough for the size in which a picture is shown. A power of two, so that a growing window rarely needs to decode
// again.
size_t pixels_to_keep(toolkit::SizeHint);

// How much memory the decoder needs at once; 0: the format doesn't say. An error: the file is too big even if it is
// decoded alone. `as_animation`: all frames are read.
Result<size_t> bytes_to_decode(std::string_view file, bool as_animation);

}
