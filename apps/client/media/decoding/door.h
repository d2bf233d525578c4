#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>

#include "media/decoding/wire.h"

// Where the program that makes decoders is asked for one: it is handed the decoder's end of a wire.
namespace decoding {

// What a decoder must have loaded before it gives up the right to open files.
enum class Module : uint8_t { None, Media, Lottie };

struct Wish {
  Module module{};
  size_t memory = 0;  // that it may take, of the budget
  Wire::End end;
};

void hand_over(int door, const Wish&);
std::optional<Wish> wait_at(int door);  // none: the client has gone

}
