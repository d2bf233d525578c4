#pragma once

#include <optional>
#include <string>

#include "base/result.h"

namespace base {

// A module or helper program of the version that runs, even after an update has set that version aside.
std::optional<std::string> file_beside_program(const std::string& name);

// What the window doesn't need in order to open lies in a file of its own beside the program, "libtalverno-NAME.so",
// with the libraries behind it. Answers the table that it exports as "talverno_NAME"; it stays loaded.
Result<const void*> load_module(const std::string& name);

template <class Table> Result<const Table*> load_module(const std::string& name) {
  const auto table = load_module(name);
  if (!table) return std::unexpected(table.error());
  return static_cast<const Table*>(*table);
}

}
