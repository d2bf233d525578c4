#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/result.h"

// Secrets of this user, kept by the desktop. Without its help they last as long as this process. Any thread.
namespace secret_store {

// `server`: whom the secret is for. It is found only for the same one.
struct Entry {
  std::string name;
  std::string server{};
};

// The secret lasts for this run only.
struct Refusal : base::Error {
  std::string missing_package{};  // of Debian, which would keep secrets; empty: none is missing
};

// These return at once and are done in this order.
using Answer = std::function<void(const Result<void, Refusal>&)>;  // on another thread
void keep(const Entry&, const std::string& secret, Answer = {});
void forget(const Entry&);
void forget_everywhere(const std::string& name);  // whatever server it is for

// Never on the interface thread: the desktop may first ask the user for a password.
std::optional<std::string> find(const Entry&);
std::vector<std::string> servers(const std::string& name);  // for which it is kept
void wait_until_done();  // with all that was kept and forgotten, before the process ends

}
