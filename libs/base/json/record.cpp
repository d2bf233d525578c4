#include "base/json/record.h"

namespace json {
namespace {

// Most documents hold the keys in the order of the table, so the search begins where the last one was found.
size_t find(const RecordSteps& record, std::string_view key, size_t expected) {
  for (size_t i = 0; i < record.count; ++i) {
    const size_t place = expected + i < record.count ? expected + i : expected + i - record.count;
    if (record.keys[place] == key) return place;
  }
  return record.count;
}

bool read_object(const RecordSteps& steps, Reader& reader, void* record) {
  uint64_t seen = 0;
  size_t expected = 0;
  for (Members member(reader); member.next();) {
    const size_t place = find(steps, member.key, expected);
    if (place == steps.count) continue;
    if (seen >> place & 1) return reader.fail("duplicate field `" + std::string(member.key) + "`");
    seen |= uint64_t(1) << place;
    if (!steps.read(steps.fields, place, reader, record)) return false;
    expected = place + 1;
  }
  return !reader.failed();
}

// The fields by place; those past the list's end keep their defaults.
bool read_list(const RecordSteps& steps, Reader& reader, void* record) {
  const size_t length = reader.length();
  size_t place = 0;
  for (Items item(reader); item.next(); ++place) {
    if (place == steps.count && length)
      return reader.fail("invalid length " + std::to_string(length) + ", expected fewer elements in array");
    if (place == steps.count) return reader.fail("trailing characters");
    if (!steps.read(steps.fields, place, reader, record)) return false;
  }
  return !reader.failed();
}

}

bool read_record(const RecordSteps& steps, Reader& reader, void* record) {
  switch (reader.next()) {
  case Kind::Object:
    return read_object(steps, reader, record);
  case Kind::List:
    return read_list(steps, reader, record);
  default:
    return reader.wrong_type(std::string("struct ") + steps.name);
  }
}

}
