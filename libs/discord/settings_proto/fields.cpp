#include "discord/settings_proto/fields.h"

#include "base/text/encodings.h"

namespace discord::settings_proto {
namespace {

constexpr uint32_t WRAPPED = 1;

bool take_varint(std::string_view& left, uint64_t& number) {
  number = 0;
  for (int shift = 0; shift < 70 && !left.empty(); shift += 7) {
    const uint8_t byte = left.front();
    left.remove_prefix(1);
    if (shift < 64) number |= uint64_t(byte & 0x7F) << shift;
    if (byte < 0x80) return true;
  }
  return false;
}

bool take_fixed(std::string_view& left, size_t size, uint64_t& number) {
  if (left.size() < size) return false;
  number = 0;
  for (size_t i = 0; i < size; ++i) number |= uint64_t(uint8_t(left[i])) << (8 * i);
  left.remove_prefix(size);
  return true;
}

bool take_value(std::string_view& left, WireValue& value) {
  switch (WireType(value.wire_type)) {
  case WireType::Number:
    return take_varint(left, value.number);
  case WireType::Fixed64:
    return take_fixed(left, 8, value.number);
  case WireType::Fixed32:
    return take_fixed(left, 4, value.number);
  case WireType::Bytes: {
    uint64_t size = 0;
    if (!take_varint(left, size) || size > left.size()) return false;
    value.bytes = left.substr(0, size);
    left.remove_prefix(size);
    return true;
  }
  }
  return false;
}

void append_varint(std::string& message, uint64_t number) {
  for (; number > 0x7F; number >>= 7) message += char(0x80 | (number & 0x7F));
  message += char(number);
}

void append_tag(std::string& message, uint32_t field, WireType type) {
  append_varint(message, uint64_t(field) << 3 | uint8_t(type));
}

// If a field is there several times, the last one counts.
std::optional<WireValue> find(std::string_view message, uint32_t number) {
  std::optional<WireValue> found;
  for (WireFields field(message); field.next();)
    if (field.number == number) found = field.value;
  return found;
}

}

bool WireFields::next() {
  if (left_.empty() || broken_) return false;
  const std::string_view before = left_;
  uint64_t tag = 0;
  value = {};
  broken_ = !take_varint(left_, tag);
  value.wire_type = tag & 7;
  number = uint32_t(tag >> 3);
  broken_ = broken_ || number == 0 || tag > UINT32_MAX || !take_value(left_, value);
  record = before.substr(0, before.size() - left_.size());
  return !broken_;
}

std::vector<uint64_t> numbers(const WireValue& value, WireType packed_as) {
  if (WireType(value.wire_type) != WireType::Bytes) return {value.number};
  std::vector<uint64_t> list;
  uint64_t number = 0;
  std::string_view left = value.bytes;
  while (packed_as == WireType::Fixed64 ? take_fixed(left, 8, number) : take_varint(left, number))
    list.push_back(number);
  return list;
}

void append_number(std::string& message, uint32_t field, uint64_t number) {
  append_tag(message, field, WireType::Number);
  append_varint(message, number);
}

void append_fixed64(std::string& message, uint32_t field, uint64_t number) {
  append_tag(message, field, WireType::Fixed64);
  for (int i = 0; i < 8; ++i) message += char(number >> (8 * i));
}

void append_bytes(std::string& message, uint32_t field, std::string_view bytes) {
  append_tag(message, field, WireType::Bytes);
  append_varint(message, bytes.size());
  message += bytes;
}

void append_wrapped(std::string& message, uint32_t field, uint64_t number) {
  std::string wrapper;
  if (number) append_number(wrapper, WRAPPED, number);
  append_bytes(message, field, wrapper);
}

void append_wrapped(std::string& message, uint32_t field, std::string_view text) {
  std::string wrapper;
  if (!text.empty()) append_bytes(wrapper, WRAPPED, text);
  append_bytes(message, field, wrapper);
}

std::optional<std::string> string_value(std::string_view wrapper) {
  WireFields fields(wrapper);
  std::string text;
  while (fields.next())
    if (fields.number == WRAPPED) text = fields.value.bytes;
  if (fields.is_broken()) return {};
  return text;
}

uint64_t number_value(std::string_view wrapper) {
  const auto value = find(wrapper, WRAPPED);
  return value ? value->number : 0;
}

Result<Fields> parse_fields(std::string_view message) {
  Fields fields;
  WireFields field(message);
  while (field.next()) fields[field.number] += field.record;
  if (field.is_broken()) return std::unexpected(base::Error{"couldn't decode Discord settings"});
  return fields;
}

Result<Fields> parse_base64(std::string_view text) {
  const auto message = text::from_base64(text);
  if (!message) return std::unexpected(base::Error{"couldn't decode Discord settings"});
  return parse_fields(*message);
}

std::string encode_fields(const Fields& fields) {
  std::string message;
  for (const auto& [number, records] : fields) message += records;
  return message;
}

Fields merge_fields(Fields base, const Fields& received) {
  for (const auto& [number, records] : received) base[number] = records;
  return base;
}

std::optional<uint64_t> field_at_path(const Fields& fields, std::initializer_list<uint32_t> path) {
  if (path.size() == 0) return {};
  const auto first = fields.find(*path.begin());
  if (first == fields.end()) return {};
  const auto value = value_at_path(first->second, path);
  if (!value) return {};
  return WireType(value->wire_type) == WireType::Bytes ? number_value(value->bytes) : value->number;
}

std::optional<WireValue> value_at_path(std::string_view bytes, std::initializer_list<uint32_t> path) {
  std::optional<WireValue> value;
  for (const uint32_t number : path) {
    value = find(bytes, number);
    if (!value) return {};
    bytes = value->bytes;
  }
  return value;
}

}
