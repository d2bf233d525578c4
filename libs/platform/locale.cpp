#include "platform/locale.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <string_view>

namespace platform {
namespace {

std::string_view variable(const char* name) {
  const char* const value = std::getenv(name);
  return value ? value : "";
}

// "sr_RS.UTF-8@latin" as "sr-Latn-RS"; empty for "C" and "POSIX", which are no languages.
std::string language_tag(std::string_view locale) {
  const size_t at = locale.find('@');
  const std::string_view variant = at == locale.npos ? std::string_view() : locale.substr(at + 1);
  const std::string_view name = locale.substr(0, locale.find_first_of(".@"));
  if (name.empty() || name == "C" || name == "POSIX") return {};
  std::string tag(name);
  std::ranges::replace(tag, '_', '-');
  const char* const script = variant == "latin" ? "-Latn" : variant == "cyrillic" ? "-Cyrl" : "";
  return tag.insert(std::min(tag.find('-'), tag.size()), script);
}

void add(std::vector<std::string>& tags, std::string_view locale) {
  std::string tag = language_tag(locale);
  if (!tag.empty() && std::ranges::find(tags, tag) == tags.end()) tags.push_back(std::move(tag));
}

}

// As other programs do it: LANGUAGE is a list of languages that only counts if there is a real locale.
std::vector<std::string> ui_languages() {
  std::string_view locale;
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"})
    if (locale.empty()) locale = variable(name);
  std::vector<std::string> tags;
  if (language_tag(locale).empty()) return tags;
  for (std::string_view list = variable("LANGUAGE"); !list.empty();) {
    const std::string_view one = list.substr(0, list.find(':'));
    add(tags, one);
    list.remove_prefix(std::min(one.size() + 1, list.size()));
  }
  add(tags, locale);
  return tags;
}

std::optional<std::string> time_zone() {
  constexpr std::string_view ZONES = "zoneinfo/";
  std::string_view wanted = variable("TZ");
  if (wanted.starts_with(':')) wanted.remove_prefix(1);
  std::error_code missing;
  const std::string place =
      wanted.empty() ? std::filesystem::read_symlink("/etc/localtime", missing).string() : std::string(wanted);
  const size_t zones = place.find(ZONES);
  const std::string name = zones == std::string::npos ? place : place.substr(zones + ZONES.size());
  if (name.empty() || name.starts_with('/')) return {};
  return name;
}

}
