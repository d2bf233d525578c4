#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/lives.h"
#include "toolkit/context.h"

// Signing in to a server of one's own choice, or registering there.
namespace ui::login {

struct SignedIn {
  std::string token, server;
};

struct ServerForm {
  std::string server, login, username, password;  // login: e-mail address or user name; only the first when registering
  std::string error;
  bool registers = false;
  std::shared_ptr<struct Attempt> attempt{};  // under way
  static constexpr auto lives = base::Lives::Program;
};

void submit(ServerForm&, const toolkit::Context&);  // nothing while an attempt is under way
std::optional<SignedIn> finished(ServerForm&);      // asked each frame; a failure becomes the form's error

}
