#include "web/addresses.h"

#include <algorithm>
#include <cstdlib>

#include <fmt/format.h>

#include "base/text/url.h"
#include "discord/addresses.h"

namespace web {

Sites::Sites()
    : service(discord::addresses::WEB),
      hcaptcha_script("https://js.hcaptcha.com"),
      turnstile("https://challenges.cloudflare.com") {
  const char* named = std::getenv("TALVERNO_WEB_STAND_IN");
  const auto url = text::parse_url(named ? named : "");
  if (url && text::is_loopback(url->host.value_or(""))) *this = Sites(text::origin(*url));
}

Sites::Sites(const std::string& stand_in) : service(stand_in), hcaptcha_script(stand_in), turnstile(stand_in) {}

bool is_web_address(std::string_view address) {
  const auto url = text::parse_url(address);
  return url && (url->scheme == "https" || url->scheme == "http");
}

std::string address_for_log(std::string_view address) {
  constexpr size_t LONGEST = 120, LONGEST_UNPARSED = 60;
  if (const auto url = text::parse_url(address))
    return fmt::format("{}://{}{}", url->scheme, url->host.value_or(""), url->path).substr(0, LONGEST);
  return std::string(address.substr(0, std::min(address.find_first_of("?#"), LONGEST_UNPARSED)));
}

}
