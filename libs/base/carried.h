#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

namespace base {

// A file that the build put into the program (`carry` in cmake/carried.cmake). Code that uses it declares it:
// extern "C" const base::CarriedFile carried_NAME;
struct CarriedFile {
  const uint8_t* begin;
  size_t size;

  std::span<const uint8_t> bytes() const { return {begin, size}; }
  std::string_view text() const { return {reinterpret_cast<const char*>(begin), size}; }
};

}
