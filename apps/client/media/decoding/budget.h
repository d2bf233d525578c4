#pragma once

#include <cstddef>

// The memory of decoders, which do all their work for others' sake: whatever is posted, the client and they stay below
// 500 MB together.
namespace decoding {

inline constexpr size_t ALL_MEMORY = 448 << 20;
inline constexpr size_t RESERVED_MEMORY = 128
                                          << 20;  // that one person's files never take: enough for a photo or a video
inline constexpr size_t MOST_MEMORY = ALL_MEMORY - RESERVED_MEMORY;  // of one file

// At first a file gets this much. If it turns out to need more, it waits until there is as much.
inline constexpr size_t FIRST_MEMORY = 96 << 20;

inline constexpr size_t BESIDE_PICTURE = 64 << 20;  // what a decoder takes in addition to the picture itself

}
