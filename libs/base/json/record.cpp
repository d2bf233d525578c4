#include "base/json/record.h"

#include <algorithm>
#include <cstring>

#include "base/json/scan.h"

namespace json {
namespace {

constexpr int NONE = -1;

// How far the quick steps may read ahead: a key and the start of its value.
constexpr ptrdiff_t ROOM = 64;

int find(const FieldTable& table, std::string_view key) {
  for (size_t slot = slot_of(key); table.slots[slot]; slot = (slot + 1) % KEY_SLOTS) {
    if (table.names[table.slots[slot] - 1] == key) return table.slots[slot] - 1;
  }
  return NONE;
}

bool read_field(const FieldTable& table, int place, Reader& reader, void* record, std::string_view name) {
  const Reader::Mark start = reader.mark();
  if (table.read(table.fields, place, reader, record)) return true;
  return table.names[place] != "id" && reader.recover(start, name, table.names[place]);
}

bool repeated(Reader& reader, std::string_view key) {
  return reader.fail("duplicate field `" + std::string(key) + "`");
}

}

// Records as objects in text.
struct RecordText {
  static bool read(const FieldTable& table, Reader& reader, void* record, std::string_view name) {
    if (!reader.deeper()) return false;
    if (table.order.table != table.fields) table.order = {.table = table.fields};
    KeyOrder::Key* expected = table.order.keys;
    uint64_t seen = 0;
    for (char before = '{';; before = ',') {
      // Compact text with the keys of the last record, which is what services write, needs only these few steps.
      const char* const at = reader.at_;
      const bool usual = reader.end_ - at > ROOM && *at == before && table.order.table == table.fields;
      bool known = usual && comes(*expected, at + 1);
      if (usual && !known && comes(expected[1], at + 1)) {  // one key is missing this time
        ++expected;
        known = true;
      }
      int place = expected->place;
      if (known) {
        reader.at_ = at + 1 + expected->size;
        if (*reader.at_ <= ' ') reader.skip_space();
      } else if (before == ',' && at != reader.end_ && *at == '}') {
        ++reader.at_;
        break;
      } else if (!next_key(table, reader, before == '{', expected, place)) {
        break;
      }
      if (expected != std::end(table.order.keys) - 2) ++expected;

      const char* const value_at = reader.at_;
      if (place != NONE) {
        const uint64_t bit = uint64_t(1) << place;
        if (seen & bit && !reader.lenient_) return repeated(reader, table.names[place]);
        seen |= bit;
        if (!read_field(table, place, reader, record, name)) return false;
      }
      if (reader.at_ == value_at) reader.skip();  // there is no such field, or it ignores the value
    }
    --reader.depth_;
    return !reader.failed();
  }

 private:
  static bool next_key(const FieldTable& table, Reader& reader, bool first, KeyOrder::Key* expected, int& place) {
    if (first) ++reader.at_;
    std::string_view key;
    if (!reader.another('}', first)) return false;
    const char* const key_at = reader.at_;
    if (!reader.key(key, reader.unescaped_)) return false;
    place = find(table, key);

    const size_t size = key.size() + 3;
    const bool compact = key.data() == key_at + 1 && key_at[size - 1] == ':';
    if (compact && size <= sizeof(KeyOrder::Key::text) && table.order.table == table.fields) {
      *expected = {.others = uint32_t(uint64_t(0xFFFFFFFF) << size), .size = int8_t(size), .place = int8_t(place)};
      std::memcpy(expected->text, key_at, size);
    }
    return true;
  }

  static bool comes(const KeyOrder::Key& key, const char* at) { return same_letters(at, key.text, key.others); }
};

namespace {

bool read_members(const FieldTable& table, Reader& reader, void* record, std::string_view name) {
  for (Members member(reader); member.next();) {
    const int place = find(table, member.key);
    if (place != NONE && !read_field(table, place, reader, record, name)) return false;
  }
  return !reader.failed();
}

// Reads a record that came as a list: its items are the fields in their order. Missing ones keep their defaults.
bool read_items(const FieldTable& table, Reader& reader, void* record) {
  const size_t length = reader.length();
  int place = 0;
  for (Items item(reader, {.bytes_each = 0}); item.next(); ++place) {
    if (place == table.count)
      return reader.fail(length ? "invalid length " + std::to_string(length) + ", expected fewer elements in array"
                                : "trailing characters");
    if (!table.read(table.fields, place, reader, record)) return false;
  }
  return !reader.failed();
}

}

bool read_record(const FieldTable& table, Reader& reader, void* record, std::string_view name) {
  const Kind kind = reader.come_to_value();
  if (kind == Kind::List) return read_items(table, reader, record);
  if (kind != Kind::Object) return reader.wrong_type(std::string("struct ").append(name));
  return reader.on_text() ? RecordText::read(table, reader, record, name) : read_members(table, reader, record, name);
}

}
