#pragma once

#include "platform/secret_store.h"

// What the module with libsecret offers; each call waits for the desktop. Private to this library.
namespace secret_store {

struct SecretsModule {
  Result<void, Refusal> (*store)(const Entry&, const std::string& secret);
  std::optional<std::string> (*look_up)(const Entry&);
  std::vector<std::string> (*servers)(const std::string& name);
  void (*clear)(const std::string& name, const std::optional<std::string>& server);  // none: for every server
};

}
