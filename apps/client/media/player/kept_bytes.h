#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string_view>
#include <vector>

#include "base/result.h"

namespace player {

struct Stretch {
  uint64_t begin = 0, end = 0;
};

// The parts of a file that have arrived so far, in any order. They are in a file on the disk without a name, so nothing
// is left behind. If the disk is full they are in memory, which has less room.
class KeptBytes {
 public:
  KeptBytes();
  ~KeptBytes();
  KeptBytes(const KeptBytes&) = delete;

  uint64_t room() const { return room_; }
  uint64_t size() const;
  uint64_t end_of(uint64_t place) const;  // how far it can be read from `place` on; `place` itself: not at all

  Result<void> put(uint64_t place, std::string_view bytes);
  Result<size_t> read(uint64_t place, std::span<char> into) const;
  void keep_only(std::vector<Stretch> wanted);  // forgets the rest

 private:
  int file_ = -1;
  uint64_t room_ = 0;
  std::map<uint64_t, uint64_t> stretches_;  // from begin to end; they don't touch
};

}
