#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "base/result.h"

namespace media_files {

// The bytes of a file that is read while it plays.
class Source {
 public:
  virtual ~Source() = default;

  // Waits for those from this place on, at least one. 0: the file ends there.
  virtual Result<size_t> read(uint64_t place, std::span<char> into) = 0;

  // None: it can only be read on and on.
  virtual std::optional<uint64_t> size() = 0;

  // Whether so much of the file as this share of it lies ready behind what was read last, or all that can.
  virtual bool has_ahead(double /*share*/) { return true; }
};

}
