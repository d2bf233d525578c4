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

// What has come of a file so far, in any order. It lies on the disk without a name, so nothing of it is left behind;
// on a full disk in memory, which has less room.
class KeptBytes {
 public:
  KeptBytes();
  ~KeptBytes();
  KeptBytes(const KeptBytes&) = delete;

  uint64_t room() const { return room_; }
  uint64_t size() const;
  uint64_t end_of(uint64_t place) const;  // of what is here from this place on; the place itself: nothing

  Result<void> put(uint64_t place, std::string_view bytes);
  Result<size_t> read(uint64_t place, std::span<char> into) const;
  void keep_only(std::vector<Stretch> wanted);  // forgets the rest

 private:
  int file_ = -1;
  uint64_t room_ = 0;
  std::map<uint64_t, uint64_t> stretches_;  // from begin to end; they don't touch
};

}
