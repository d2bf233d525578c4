#pragma once

#include <string>
#include <variant>

#include "discord/api/error.h"
#include "net/task.h"

namespace discord::server {

struct Login {
  std::string login;
  std::string password;
};

// With it, the user also accepts the server's rules.
struct Registration {
  std::string email;
  std::string username;
  std::string password;
  std::string birthday;  // as 2001-12-31; empty: not told
};

}

namespace discord {

// Signs in or registers at `address` and returns the token. The client's own server address doesn't change.
net::Task<ApiResult<std::string>> custom_server_auth(std::variant<server::Login, server::Registration>,
                                                     std::string address, std::optional<model::CaptchaAnswer> = {});

}
