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
  size_t memory = 0;        // that it may take, of the budget
  bool is_watched = false;  // its file plays for as long as the user likes; others have so much time in all
  Wire::End end;
};

void hand_over(int door, const Wish&);
std::optional<Wish> wait_at(int door);  // none: the client has gone

}
