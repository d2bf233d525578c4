#include "discord/model/captcha.h"

#include <algorithm>

#include "base/json/parse.h"
#include "base/json/value.h"

namespace discord::model {
namespace {

std::optional<std::string> text_in(const json::Value& value) {
  if (value.kind() != json::Kind::Text) return {};
  return std::string(value.text());
}

// Checked, since the key is written into a page's script.
bool is_site_key(std::string_view key) {
  constexpr size_t LONGEST = 64;
  return !key.empty() && key.size() <= LONGEST && std::ranges::all_of(key, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' || c == '_';
  });
}

}

std::optional<CaptchaChallenge> parse_captcha_request(std::string_view error_body) {
  const size_t start = error_body.find('{');
  if (start == error_body.npos) return {};
  const auto body = json::parse(error_body.substr(start));
  if (!body) return {};
  const json::Value& answer = *body;

  CaptchaChallenge challenge{.sitekey = std::string(answer["captcha_sitekey"].text()),
                             .rqdata = text_in(answer["captcha_rqdata"]),
                             .rqtoken = text_in(answer["captcha_rqtoken"]),
                             .session_id = text_in(answer["captcha_session_id"])};
  if (!is_site_key(challenge.sitekey)) return {};
  if (const auto service = text_in(answer["captcha_service"])) {
    if (service != "hcaptcha" && service != "turnstile") return {};
    if (service == "turnstile") challenge.service = CaptchaService::Turnstile;
  }
  return challenge;
}

}
