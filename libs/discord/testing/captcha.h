#pragma once

#include <optional>

#include "discord/testing/call.h"

namespace discord::testing {

// In World::state. While they are demanded, messages, friend requests, joining or creating a server and logging in are
// refused without the answer that the widget of routes/web_pages.cpp gives.
struct Captchas {
  bool are_demanded = false;
  const char* service = "hcaptcha";  // or "turnstile"
};
inline constexpr char CAPTCHA_SOLUTION[] = "a-human-was-here";

std::optional<Answer> captcha_demand(const Call&, std::string_view pattern);

}
