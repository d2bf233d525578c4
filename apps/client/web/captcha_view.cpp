#include "web/captcha_view.h"

#include "base/carried.h"
#include "base/json/value.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "text/i18n.h"
#include "web/addresses.h"

extern "C" const base::CarriedFile carried_captcha_js;

namespace web {
namespace {

using discord::model::CaptchaChallenge, discord::model::CaptchaService;

constexpr size_t LONGEST_MESSAGE = 32768;

std::string page_script(const CaptchaChallenge& challenge, const Sites& sites, std::string_view capability) {
  const bool is_turnstile = challenge.service == CaptchaService::Turnstile;
  const std::string script = is_turnstile
                                 ? sites.turnstile + "/turnstile/v0/api.js?onload=__talvernoCaptcha&render=explicit"
                                 : sites.hcaptcha_script + "/1/api.js?render=explicit&onload=__talvernoCaptcha";
  const json::Value given = json::object({{"capability", capability},
                                          {"origin", sites.service},
                                          {"provider", is_turnstile ? "turnstile" : "hcaptcha"},
                                          {"script", script},
                                          {"sitekey", challenge.sitekey},
                                          {"rqdata", challenge.rqdata}});
  return fmt::format("({})({});", carried_captcha_js.text(), to_text(given));
}

std::unexpected<base::Error> not_opened(std::string_view why) {
  return std::unexpected(base::Error{i18n::translate_format("Couldn't open the captcha: {e}", {{"e", why}})});
}

}

Result<CaptchaView> CaptchaView::open(App& app, const CaptchaChallenge& challenge) {
  const Sites& sites = app.state<Sites>();
  CaptchaView captcha;
  captcha.capability_ = new_capability();
  captcha.origin_ = sites.service;
  captcha.provider_ = challenge.service == CaptchaService::Turnstile ? "Cloudflare Turnstile" : "hCaptcha";
  auto view = View::open(app, {.page = {.address = sites.service + "/robots.txt", .background = CAPTCHA_BACKGROUND},
                               .origins = {sites.service, HCAPTCHA, BELOW_HCAPTCHA, sites.turnstile},
                               .script = page_script(challenge, sites, captcha.capability_),
                               .user_agent = discord::fingerprint::user_agent(),
                               .takes_keyboard = true});
  if (!view) return not_opened(view.error().text);
  captcha.view_ = std::move(*view);
  return captcha;
}

std::optional<Result<std::string>> CaptchaView::poll() {
  for (const WebEvent& event : view_.take_events()) {
    if (event.kind == WebEvent::NotLoaded || event.kind == WebEvent::Ended) return not_opened(event.text);
    if (event.kind == WebEvent::Refused)
      log::warn("talverno::captcha_view", "captcha page: blocked navigation to {}", address_for_log(event.address));
    if (event.kind != WebEvent::Message || !platform::has_origin(event.address, {&origin_, 1})) continue;
    if (event.text.size() > LONGEST_MESSAGE || !event.text.starts_with(capability_)) continue;
    const std::string answer = event.text.substr(capability_.size());
    if (answer != "!blocked") return answer;
    return std::unexpected(
        base::Error{i18n::translate_format("{service}'s script could not be loaded", {{"service", provider_}}) + '.'});
  }
  return {};
}

}
