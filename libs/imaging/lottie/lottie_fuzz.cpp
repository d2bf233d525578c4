/*
 * Parses arbitrary bytes and, where that succeeds, draws the first and the middle frame at 32
 * pixels, which keeps runs short.
 */
#include "imaging/drawings.h"
#include "imaging/lottie/document.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const auto animation = lottie::parse({reinterpret_cast<const char*>(bytes), size});
  if (animation)
    for (const double frame : {animation->begin, (animation->begin + animation->end) / 2})
      (void)imaging::in_module::render(*animation, frame, 32);
  return 0;
}
