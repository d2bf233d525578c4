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

  // Waits for bytes from this place on, at least one, and returns how many were read. 0: the file ends there.
  virtual Result<size_t> read(uint64_t place, std::span<char> into) = 0;

  // None: the size isn't known, so the file can only be read from front to back.
  virtual std::optional<uint64_t> size() = 0;

  // Whether at least this share of the file is ready after what was read last, or as much of it as there can be.
  virtual bool has_ahead(double /*share*/) { return true; }
};

}
