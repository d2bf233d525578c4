#pragma once

#include <functional>

#include "app/app.h"
#include "backend/events/requests.h"
#include "discord/api/server.h"
#include "discord/model/captcha.h"

// A request that the service refuses until a captcha is solved waits here.
namespace ui::login {

struct HeldRequest {
  std::function<void(App&, const discord::model::CaptchaAnswer&)> send_again;
  app::Action give_up{};  // the user cancelled, or a newer demand took its place
  std::string server = discord::server::base_url();
};
void ask_for_captcha(App&, discord::model::CaptchaChallenge, HeldRequest);
bool is_captcha_pending(App&);
void draw_captcha_prompt(App&, toolkit::Context&);

void captcha_wanted(App&, const events::CaptchaWanted&);

}
