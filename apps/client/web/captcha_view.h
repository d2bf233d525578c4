#pragma once

#include <optional>
#include <string>

#include "discord/model/captcha.h"
#include "web/view.h"

namespace web {

inline constexpr uint32_t CAPTCHA_BACKGROUND = 0x2B2D31;

// Shows the captcha provider's widget for one challenge. Errors are whole sentences for the user.
class CaptchaView {
 public:
  static Result<CaptchaView> open(App&, const discord::model::CaptchaChallenge&);

  void place(toolkit::Context& ctx, const std::optional<Slot>& slot) { view_.place(ctx, slot); }
  std::optional<Result<std::string>> poll();  // the solution's key; none: not solved yet

 private:
  View view_;
  std::string capability_, origin_;
  const char* provider_ = "";
};

}
