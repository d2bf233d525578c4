#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/result.h"

// Secrets of this user, kept by the desktop. Without its help they last as long as this process. Any thread; the
// desktop may first ask the user for a password.
namespace secret_store {

// `server`: whom the secret is for. It is found only for the same one.
struct Entry {
  std::string name;
  std::string server{};
};

Result<void> keep(const Entry&, std::string_view secret);  // an error: for this run only
std::optional<std::string> find(const Entry&);
void forget(const std::string& name);  // for every server

}
