#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "media/decoding/wire.h"

// How the client asks the program `talverno-decoder` for a new decoder process: it sends a wish with one end of a wire.
namespace decoding {

// What a decoder must have loaded before it gives up the right to open files.
enum class Module : uint8_t { None, Media, Lottie };

struct Wish {
  Module module{};
  size_t memory = 0;        // that the decoder may take of the budget
  bool is_watched = false;  // for a player, without a limit on processor time
  Wire::End end;
};

void hand_over(int door, const Wish&);
std::optional<Wish> wait_at(int door);  // none: the client has gone

}
