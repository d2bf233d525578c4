#include <string_view>

#include "imaging/decode.h"
#include "imaging/dominant_colour.h"

// Tries every decoder for pictures from outside. Large pictures are left out, since they would only take time.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  constexpr size_t MOST_PIXELS = 1 << 16;
  const std::string_view file(reinterpret_cast<const char*>(bytes), size);
  if (const auto told = imaging::size_of(file); told && told->pixels() > MOST_PIXELS) return 0;
  if (const auto picture = imaging::decode(file)) imaging::dominant_colour(picture->rgba);
  if (const auto animation = imaging::open_animation(file))
    for (int i = 0; i < 20; ++i)
      if (const auto frame = (*animation)->next(); !frame || !*frame) break;
  return 0;
}
