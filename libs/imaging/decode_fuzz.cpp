#include <string_view>

#include "imaging/decode.h"

// All that comes from outside as a picture. Files that ask for much are left out: they'd only take time.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const std::string_view file(reinterpret_cast<const char*>(bytes), size);
  (void)imaging::decode(file);
  if (const auto animation = imaging::open_animation(file))
    for (int i = 0; i < 20; ++i)
      if (const auto frame = (*animation)->next(); !frame || !*frame) break;
  return 0;
}
