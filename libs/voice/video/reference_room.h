#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

namespace voice::video {

// The room for the reference frames that the decoders of a call's cameras keep. If they need more than there is, the
// largest lose their place first, so that nobody can push out the others. For any thread.
class ReferenceRoom {
 public:
  bool holds(const void* decoder, uint64_t pixels);  // ask again for each frame, as others may have come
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
