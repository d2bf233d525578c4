#include <cstddef>
#include <cstdint>

#include "store/long_day_test.h"

// The fuzzer decides which dispatch comes when. Day throws if the store contradicts itself.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
  const uint8_t* const end = bytes + size;
  store::Day day([&] { return bytes < end ? *bytes++ : 0; });
  while (bytes < end) {
    day.dispatch();
    day.check();
  }
  return 0;
}
