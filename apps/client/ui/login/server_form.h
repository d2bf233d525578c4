#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/captcha.h"
#include "toolkit/context.h"

// Signing in to a server that the user chooses, or registering there.
namespace ui::login {

struct SignedIn {
  std::string token, server;
};

struct ServerForm {
  std::string server, login, username, password;  // login: e-mail address or user name; only the first when registering
  std::string birthday;                           // as 2001-12-31; some servers want it for a new account
  std::string error;
  bool registers = false;
  bool had_proposal = false;                  // the last login's server stood in the field
  std::shared_ptr<struct Attempt> attempt{};  // under way
  static constexpr auto lives = base::Lives::Program;
};

const char* address_problem(std::string_view server);  // null: a login may go there
bool is_for_service(const ServerForm&);                // which has its own page for logging in

// Nothing while an attempt is under way.
void submit(ServerForm&, const toolkit::Context&, std::optional<discord::model::CaptchaAnswer> = {});

// Asked each frame. A failure becomes the form's error, a demand for a captcha its prompt.
std::optional<SignedIn> finished(App&);

}
