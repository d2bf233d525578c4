#include "discord/api/fingerprint.h"

#include <algorithm>
#include <mutex>
#include <set>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace discord {
namespace {

// The embedded browser uses the same values, so that its pages and our requests seem to come from one browser.
constexpr std::string_view BROWSER = "Safari", BROWSER_VERSION = "60.5";
constexpr std::string_view USER_AGENT =
    "Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/60.5 Safari/605.1.15";

struct Client {
  std::mutex mutex;
  std::vector<std::string> languages{"en-US", "en"};
  std::optional<std::string> timezone, locale;
  std::optional<uint64_t> build_number;
};
Client& client = *new Client;  // the network thread may still ask when the program ends

template <class T> T locked(T Client::* part) {
  const std::lock_guard lock(client.mutex);
  return client.*part;
}

template <class T> void set(T Client::* part, T value) {
  const std::lock_guard lock(client.mutex);
  client.*part = std::move(value);
}

bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool is_letter_or_digit(char c) {
  return is_letter(c) || (c >= '0' && c <= '9');
}

bool is_language_tag(std::string_view tag) {
  if (tag.size() < 2 || tag.size() > 35) return false;
  return std::ranges::all_of(text::split(tag, '-'), [](std::string_view part) {
    return !part.empty() && part.size() <= 8 && std::ranges::all_of(part, is_letter_or_digit);
  });
}

// The leaves of the "errors" tree, in the order of its keys.
void collect_details(const json::Value& errors, std::vector<std::string>& details) {
  for (const json::Value& error : errors["_errors"].items())
    if (error["message"].kind() == json::Kind::Text) details.emplace_back(error["message"].text());
  for (const json::Member& member : errors.members())
    if (member.key != "_errors") collect_details(member.value, details);
}

}

namespace fingerprint {

std::string user_agent() {
  return std::string(USER_AGENT);
}

std::vector<std::string> languages() {
  return locked(&Client::languages);
}

bool set_languages(std::vector<std::string> tags) {
  constexpr size_t MOST = 16;
  if (tags.empty() || tags.size() > MOST || !std::ranges::all_of(tags, is_language_tag)) return false;
  set(&Client::languages, std::move(tags));
  return true;
}

std::optional<std::string> timezone() {
  return locked(&Client::timezone);
}

bool set_timezone(std::string name) {
  const auto fits = [](char c) { return is_letter_or_digit(c) || c == '+' || c == '-' || c == '/' || c == '_'; };
  if (name.empty() || name.size() > 64 || !std::ranges::all_of(name, fits)) return false;
  set(&Client::timezone, std::optional(std::move(name)));
  return true;
}

std::string accept_language() {
  std::string value;
  int weight = 10;  // tenths
  for (const std::string& tag : languages()) {
    value += value.empty() ? tag : fmt::format(",{};q=0.{}", tag, weight);
    weight = std::max(weight - 1, 1);
  }
  return value;
}

void set_build_number(std::optional<uint64_t> number) {
  set(&Client::build_number, number);
}

bool has_build_number() {
  return locked(&Client::build_number).has_value();
}

json::Value properties() {
  json::Value properties = json::object({{"os", "Linux"},
                                         {"browser", BROWSER},
                                         {"browser_version", BROWSER_VERSION},
                                         {"browser_user_agent", USER_AGENT},
                                         {"device", ""},
                                         {"os_version", ""},
                                         {"system_locale", languages().front()},
                                         {"release_channel", "stable"}});
  if (const auto number = locked(&Client::build_number)) properties.set("client_build_number", *number);
  return properties;
}

}

namespace http {

std::optional<std::string> locale() {
  return locked(&Client::locale);
}

void set_locale(std::string_view text) {
  const auto fits = [](char c) { return is_letter(c) || c == '-'; };
  if (text.size() < 2 || text.size() > 10 || !std::ranges::all_of(text, fits)) return;
  set(&Client::locale, std::optional<std::string>(text));
}

Headers captcha_headers(const std::optional<model::CaptchaAnswer>& answer) {
  if (!answer) return {};
  Headers headers{{"X-Captcha-Key", answer->key}};
  if (answer->rqtoken) headers.push_back({"X-Captcha-Rqtoken", *answer->rqtoken});
  if (answer->session_id) headers.push_back({"X-Captcha-Session-Id", *answer->session_id});
  return headers;
}

Header context_properties_header(std::string_view location) {
  return {"X-Context-Properties", text::base64(to_text(json::object({{"location", location}})))};
}

std::optional<std::string> parse_invite_code(std::string_view text) {
  constexpr size_t LONGEST = 64;
  text = text::trim(text);
  text = text.substr(0, text.find_first_of("?#"));
  while (text.ends_with('/')) text.remove_suffix(1);
  const std::string_view code = text.substr(text.rfind('/') + 1);
  const auto fits = [](char c) { return is_letter_or_digit(c) || c == '-'; };
  if (code.empty() || code.size() > LONGEST || !std::ranges::all_of(code, fits)) return {};
  return std::string(code);
}

std::string api_error_text(const json::Value& body) {
  std::string text(body["message"].kind() == json::Kind::Text ? body["message"].text() : "Discord refused that.");
  std::vector<std::string> details;
  collect_details(body["errors"], details);
  std::set<std::string> seen;
  std::erase_if(details, [&](const std::string& detail) { return !seen.insert(detail).second; });
  if (!details.empty()) text += fmt::format(" ({})", fmt::join(details, "; "));
  return text;
}

}

std::string percent_encode(std::string_view text) {
  return text::percent_encode(text);
}

}
