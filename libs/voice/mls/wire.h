#pragma once

#include <concepts>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The presentation language of MLS (RFC 9420, 2.1): big-endian numbers, and vectors behind their length.
namespace voice::mls {

// After the first fault it returns zeros and empty texts. So read a whole structure, and then ask once whether it
// failed.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  std::string_view take(size_t count);
  template <std::unsigned_integral Number> Number number();
  size_t length();  // only in its shortest form
  std::string_view opaque() { return take(length()); }
  bool present();  // the byte in front of an optional value

  void require(bool is_right);
  bool failed() const { return failed_; }
  bool has_more() const { return !rest_.empty(); }
  bool finished() const { return !failed_ && rest_.empty(); }
  size_t left() const { return rest_.size(); }

 private:
  std::string_view rest_;
  bool failed_ = false;
};

template <std::unsigned_integral Number> Number Reader::number() {
  uint64_t value = 0;
  for (const char byte : take(sizeof(Number))) value = value << 8 | uint8_t(byte);
  return Number(value);
}

void read(Reader&, std::string&);
template <std::unsigned_integral Number> void read(Reader& reader, Number& number) {
  number = reader.number<Number>();
}
template <class T> void read(Reader& reader, std::optional<T>& value) {
  if (reader.present()) read(reader, value.emplace());
}
template <class T> void read(Reader& reader, std::vector<T>& items) {
  Reader inner(reader.opaque());
  while (inner.has_more()) read(inner, items.emplace_back());
  reader.require(!inner.failed());
}
void read_each(Reader& reader, auto&... fields) {
  (read(reader, fields), ...);
}

// None unless the bytes are exactly one such value.
template <class T> std::optional<T> decode(std::string_view bytes) {
  Reader reader(bytes);
  T value{};
  read(reader, value);
  if (!reader.finished()) return {};
  return value;
}

struct Writer {
  std::string bytes;
};

void write(Writer&, std::string_view opaque);
template <std::unsigned_integral Number> void write(Writer& writer, Number number) {
  for (int byte = sizeof number - 1; byte >= 0; --byte) writer.bytes += char(number >> 8 * byte);
}
template <class T> void write(Writer& writer, const std::optional<T>& value) {
  write(writer, uint8_t(value.has_value()));
  if (value) write(writer, *value);
}
template <class T> void write(Writer& writer, const std::vector<T>& items) {
  Writer inner;
  for (const T& item : items) write(inner, item);
  write(writer, inner.bytes);
}
void write_each(Writer& writer, const auto&... fields) {
  (write(writer, fields), ...);
}

// Writes the fields one after the other, each text behind its length.
std::string encode(const auto&... fields) {
  Writer writer;
  write_each(writer, fields...);
  return std::move(writer.bytes);
}

}
