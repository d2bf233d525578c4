#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "media/decoding/wire.h"

// How the client asks the program `talverno-decoder` for a new decoder process: it sends a wish with one end of a wire.
namespace decoding {

// What a decoder must have loaded before it gives up the right to open files.
enum class Module : uint8_t { None, Media, Lottie };

// What a decoder is for. Only one for files has a limit on its processor time.
enum class Use : uint8_t { Files, Film, CallVideo };

struct Wish {
  Module module{};
  size_t memory = 0;  // that the decoder may take
  Use use{};
  Wire::End end;
};

void hand_over(int door, const Wish&);
std::optional<Wish> wait_at(int door);  // none: the client has gone

}
