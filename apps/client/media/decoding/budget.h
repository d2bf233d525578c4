#pragma once

#include <cstddef>

// The memory budget of the decoder processes. Whatever people post, the client and its decoders stay below 500 MB
// together.
namespace decoding {

inline constexpr size_t ALL_MEMORY = 400 << 20;

// One person's files never take this part: it is enough for somebody else's large photo.
inline constexpr size_t RESERVED_MEMORY = 124 << 20, MOST_MEMORY = ALL_MEMORY - RESERVED_MEMORY;

// At first a file gets this much. If it turns out to need more, it waits until that much is free.
inline constexpr size_t FIRST_MEMORY = 96 << 20;

// For a video that failed with FIRST_MEMORY. Only a try shows how much a video needs.
inline constexpr size_t FOR_LARGE_VIDEO = 224 << 20;

// For a sound that plays, and for the pictures of a film in 4K. Beside such a film and its sound, one more sound can
// play.
inline constexpr size_t FOR_SOUND = 12 << 20, FOR_LARGE_FILM = MOST_MEMORY - 2 * FOR_SOUND;

// For one person's video in a call. It isn't part of the budget, since a call limits its videos by itself.
inline constexpr size_t FOR_CALL_VIDEO = 128 << 20;

// What a decoder takes in addition to the picture itself.
inline constexpr size_t BESIDE_PICTURE = 24 << 20;

}
