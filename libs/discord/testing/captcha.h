#pragma once

#include <optional>

#include "discord/testing/call.h"

namespace discord::testing {

// Whether the test server demands captchas. In World::state. If so, it refuses messages, friend requests, joining or
// creating a server and logging in without the answer that the widget of routes/web_pages.cpp gives.
struct Captchas {
  bool are_demanded = false;
  const char* service = "hcaptcha";  // or "turnstile"
};
inline constexpr char CAPTCHA_SOLUTION[] = "a-human-was-here";

std::optional<Answer> captcha_demand(const Call&, std::string_view pattern);

}
