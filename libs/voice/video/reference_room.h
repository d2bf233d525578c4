#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

namespace voice::video {

// The room for the reference frames that the decoders of a call's cameras keep. When they want more, the largest go
// first, so that nobody pushes out their neighbours. For any thread.
class ReferenceRoom {
 public:
  bool holds(const void* decoder, uint64_t pixels);  // also after others have come
  void leave(const void* decoder);

 private:
  struct Claim {
    const void* decoder;
    uint64_t pixels;
  };

  std::mutex mutex_;
  std::vector<Claim> claims_;  // from the smallest to the largest; of equal ones the first to come is first
};

}
