#pragma once

#include <array>
#include <cassert>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace voice::mls {

// A key or a secret of at most 32 bytes. It leaves no copy on the heap and is wiped when it goes.
class Secret {
 public:
  static constexpr size_t MOST = 32;

  Secret() = default;
  explicit Secret(std::string_view bytes) : size_(uint8_t(bytes.size())) {
    assert(bytes.size() <= MOST);
    bytes.copy(bytes_.data(), MOST);
  }
  Secret(const Secret&) = default;
  Secret& operator=(const Secret&) = default;
  ~Secret() { explicit_bzero(bytes_.data(), MOST); }

  operator std::string_view() const { return {bytes_.data(), size_}; }

 private:
  std::array<char, MOST> bytes_{};
  uint8_t size_ = 0;
};

}
