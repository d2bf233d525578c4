/*
 * Reads and writes the byte strings of MLS and the lengths in front of them. The top two bits of a
 * length's first byte tell whether it takes one, two or four bytes.
 */
#include "voice/mls/wire.h"

#include <cassert>

namespace voice::mls {
namespace {

// The first lengths that don't fit one, two and four bytes.
constexpr size_t ONE_BYTE = 1 << 6, TWO_BYTES = 1 << 14, FOUR_BYTES = 1 << 30;

}

std::string_view Reader::take(size_t count) {
  require(count <= rest_.size());
  if (failed_) return {};
  const std::string_view taken = rest_.substr(0, count);
  rest_.remove_prefix(count);
  return taken;
}

// 0x40 0x64 has form 1 and so one more byte, which gives 100. 0x40 0x05 is refused, since 5 fits
// one byte. Form 3 is always refused.
size_t Reader::length() {
  const uint8_t first = number<uint8_t>(), form = first >> 6;
  size_t value = first & 0x3F;
  for (const char byte : take((1 << form) - 1)) value = value << 8 | uint8_t(byte);
  require(form == 0 || (form == 1 && value >= ONE_BYTE) || (form == 2 && value >= TWO_BYTES));
  return failed_ ? 0 : value;
}

bool Reader::present() {
  const uint8_t flag = number<uint8_t>();
  require(flag <= 1);
  return flag == 1;
}

void Reader::require(bool is_right) {
  if (is_right) return;
  failed_ = true;
  rest_ = {};
}

void read(Reader& reader, std::string& bytes) {
  bytes = reader.opaque();
}

// A size of 100 is written as 0x4064.
void write(Writer& writer, std::string_view opaque) {
  const size_t size = opaque.size();
  assert(size < FOUR_BYTES);
  if (size < ONE_BYTE)
    write(writer, uint8_t(size));
  else if (size < TWO_BYTES)
    write(writer, uint16_t(size | 0x4000));
  else
    write(writer, uint32_t(size | 0x8000'0000));
  writer.bytes += opaque;
}

}
