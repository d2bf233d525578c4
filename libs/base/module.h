#pragma once

#include <optional>
#include <string>

#include "base/result.h"

namespace base {

// The path of a module or helper program of the running version, even after an update has moved that version away.
std::optional<std::string> file_beside_program(const std::string& name);

// Code that the window doesn't need in order to open is in a file of its own beside the program, "libtalverno-NAME.so",
// which also loads the libraries behind it. Returns the table that the module exports as "talverno_NAME". The module
// stays loaded.
Result<const void*> load_module(const std::string& name);

template <class Table> Result<const Table*> load_module(const std::string& name) {
  const auto table = load_module(name);
  if (!table) return std::unexpected(table.error());
  return static_cast<const Table*>(*table);
}

}
