#include "platform/xsettings.h"

namespace xsettings {
namespace {

enum Type : uint8_t { Number, Text, Colour };

// Reads zeros after the end, and remembers that it did.
class Bytes {
 public:
  explicit Bytes(std::string_view left) : left_(left), is_big_endian_(take(1) == std::string_view("\1", 1)) { take(3); }

  std::string_view take(size_t count) {
    if (count > left_.size()) {
      is_over_ = true;
      left_ = {};
      return {};
    }
    const std::string_view taken = left_.substr(0, count);
    left_.remove_prefix(count);
    return taken;
  }

  uint32_t number(size_t size) {
    uint32_t value = 0;
    const std::string_view bytes = take(size);
    for (size_t i = 0; i < bytes.size(); ++i)
      value |= uint32_t(uint8_t(bytes[i])) << 8 * (is_big_endian_ ? bytes.size() - 1 - i : i);
    return value;
  }

  std::string_view padded(size_t size) {
    const std::string_view text = take(size);
    take((4 - size % 4) % 4);
    return text;
  }

  bool is_over() const { return is_over_; }

 private:
  std::string_view left_;
  bool is_over_ = false;
  const bool is_big_endian_;
};

}

Numbers read_numbers(std::string_view property) {
  Numbers found;
  Bytes bytes(property);
  bytes.number(4);  // the serial number of the last change
  for (uint32_t count = bytes.number(4); count > 0 && !bytes.is_over(); --count) {
    const uint32_t type = bytes.number(1);
    bytes.take(1);
    std::string name(bytes.padded(bytes.number(2)));
    bytes.number(4);  // the serial number of the setting's last change
    if (type > Colour) break;
    const uint32_t value = type == Colour ? 0 : bytes.number(4);
    if (type == Text) bytes.padded(value);
    if (type == Colour) bytes.take(8);
    if (type == Number && !bytes.is_over()) found.emplace(std::move(name), int32_t(value));
  }
  return found;
}

}
