#pragma once

#include <optional>

#include "platform/secret_store.h"

// The functions of the module that contains libsecret. Each call waits for the desktop. Private to this library.
namespace secret_store {

struct SecretsModule {
  Result<void, Refusal> (*store)(const Entry&, const std::string& secret, Ask);
  Result<std::string, WhyMissing> (*look_up)(const Entry&, Ask);
  std::vector<std::string> (*servers)(const std::string& name);
  Result<void, WhyMissing> (*clear)(const std::string& name,
                                    const std::optional<std::string>& server);  // none: for all
};

}
