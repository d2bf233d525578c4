#pragma once

#include <string>
#include <string_view>

#include "base/lives.h"

namespace web {

// The origins of the login page and the captchas. To try them without the Internet, set TALVERNO_WEB_STAND_IN to the
// address of a local server that replaces them all.
struct Sites {
  Sites();
  explicit Sites(const std::string& stand_in);

  std::string service, hcaptcha_script, turnstile;
  static constexpr auto lives = base::Lives::Program;
};
inline constexpr char HCAPTCHA[] = "https://hcaptcha.com", BELOW_HCAPTCHA[] = "https://*.hcaptcha.com";

bool is_web_address(std::string_view);          // http or https
std::string address_for_log(std::string_view);  // without parts that may be secret: user, query, fragment

}
