#pragma once

#include <concepts>

namespace json {

class Reader;
class Writer;

// How a record is read and written. Its header says that it has one, `static const json::Table table;`, and its .cpp
// has the fields (record.h), so that no other file compiles the code that reads them.
struct Table {
  bool (*read)(Reader&, void* record);
  void (*write)(Writer&, const void* record);
};

template <class R>
concept Record = std::same_as<decltype(R::table), const Table>;

template <Record R> bool read(Reader& reader, R& record) {
  return R::table.read(reader, &record);
}

template <Record R> void write(Writer& writer, const R& record) {
  R::table.write(writer, &record);
}

}
