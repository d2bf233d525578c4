#include "local/browser_locale.h"

#include <algorithm>
#include <atomic>
#include <optional>

#include <fmt/format.h>

#include "base/files.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "base/text/characters.h"
#include "base/text/strings.h"
#include "discord/api/fingerprint.h"
#include "local/data_folders.h"
#include "platform/locale.h"

namespace browser_locale {
namespace {

namespace fingerprint = discord::fingerprint;
using Tags = std::vector<std::string>;

constexpr const char* LOG = "talverno::browser_locale";

struct Row {
  std::string_view tag;
  std::string_view languages;  // the most wanted first
};
// clang-format off
constexpr Row BROWSER_LANGUAGES[] = {
    {"af", "af,en-ZA,en,en-GB,en-US"},
    {"am", "am,en,en-US"},
    {"ar", "ar,en,en-GB,en-US"},
    {"as", "as,en-IN,en,en-GB,en-US"},
    {"az", "az,ru,en,en-GB,en-US"},
    {"bg", "bg,en,en-GB,en-US"},
    {"bn-IN", "bn-IN,en-IN,en,en-GB,en-US"},
    {"bs", "bs,en,en-GB,en-US"},
    {"ca", "ca,es,es-ES,en,en-GB,en-US"},
    {"cs", "cs,en,en-GB,en-US"},
    {"cy", "cy,en-GB,en,en-US"},
    {"da", "da,en,en-GB,en-US"},
    {"de", "de,de-DE,en,en-GB,en-US"},
    {"el", "el,en,en-GB,en-US"},
    {"en-GB", "en-GB,en,en-US"},
    {"en-US", "en-US,en"},
    {"es", "es,es-ES,en,en-GB,en-US"},
    {"es-419", "es-419,es,es-ES,en,en-GB,en-US"},
    {"et", "et,en,en-GB,en-US"},
    {"eu", "eu,es,es-ES,en,en-GB,en-US"},
    {"fa", "fa,en,en-GB,en-US"},
    {"fi", "fi,en,en-GB,en-US"},
    {"fil", "fil,en,en-US"},
    {"fr", "fr,fr-FR,en,en-GB,en-US"},
    {"fr-CA", "fr-CA,fr,fr-FR,en-CA,en,en-US,en-GB"},
    {"ga", "ga,en,en-GB,en-US"},
    {"gd", "gd,en-GB,en,en-US"},
    {"gl", "gl,es-ES,es,en,en-GB,en-US"},
    {"gu", "gu,en-IN,en,en-GB,en-US"},
    {"he", "he,en,en-GB,en-US"},
    {"hi", "hi,en-IN,en,en-GB,en-US"},
    {"hr", "hr,en,en-GB,en-US"},
    {"hu", "hu,en,en-GB,en-US"},
    {"id", "id,en,en-GB,en-US"},
    {"is", "is,en,en-GB,en-US"},
    {"it", "it,it-IT,en,en-GB,en-US"},
    {"ja", "ja,en,en-GB,en-US"},
    {"ka", "ka,en,en-GB,en-US"},
    {"kk", "kk,ru,en,en-GB,en-US"},
    {"km", "km,en,en-GB,en-US"},
    {"kn", "kn,en-IN,en,en-GB,en-US"},
    {"ko", "ko,en,en-US"},
    {"kok", "kok,en-IN,en,en-GB,en-US"},
    {"lb", "lb,de,de-DE,en,en-GB,en-US"},
    {"lo", "lo,fr,fr-FR,en,en-GB,en-US"},
    {"lt", "lt,en,en-GB,en-US"},
    {"lv", "lv,en,en-GB,en-US"},
    {"mi", "mi,en-NZ,en,en-GB,en-US"},
    {"mk", "mk,en,en-GB,en-US"},
    {"ml", "ml,en-IN,en,en-GB,en-US"},
    {"mr", "mr,en-IN,en,en-GB,en-US"},
    {"ms", "ms,en,en-GB,en-US"},
    {"mt", "mt,en,en-GB,en-US"},
    {"nb", "nb,no,en,en-GB,en-US"},
    {"ne", "ne,en-IN,en,en-GB,en-US"},
    {"nl", "nl,en,en-GB,en-US"},
    {"nn", "nn,nb,no,en,en-GB,en-US"},
    {"or", "or,en-IN,en,en-GB,en-US"},
    {"pa", "pa,en-IN,en,en-GB,en-US"},
    {"pl", "pl,en,en-GB,en-US"},
    {"pt-BR", "pt-BR,pt,en,en-GB,en-US"},
    {"pt-PT", "pt-PT,pt,pt-BR,en,en-US,en-GB"},
    {"qu", "qu,es-PE,es-419,es,es-ES,en,en-US,en-GB"},
    {"ro", "ro,en,en-GB,en-US"},
    {"ru", "ru,en,en-GB,en-US"},
    {"sk", "sk,en,en-GB,en-US"},
    {"sl", "sl,en,en-GB,en-US"},
    {"sq", "sq,en,en-GB,en-US"},
    {"sr", "sr,sr-Cyrl-RS,sr-Latn-RS,en,en-GB,en-US"},
    {"sr-Cyrl-BA", "sr-Cyrl-BA,sr,en,en-GB,en-US"},
    {"sr-Latn-RS", "sr-Latn-RS,sr-Cyrl-RS,en,en-GB,en-US"},
    {"sv", "sv,en,en-GB,en-US"},
    {"ta", "ta,en-IN,en,en-GB,en-US"},
    {"te", "te,en-IN,en,en-GB,en-US"},
    {"th", "th,en,en-GB,en-US"},
    {"tr", "tr,en,en-GB,en-US"},
    {"tt", "tt,ru,en,en-GB,en-US"},
    {"ug", "ug,zh-CN,en,en-GB,en-US"},
    {"uk", "uk,en,en-GB,en-US"},
    {"ur", "ur,en,en-GB,en-US"},
    {"vi", "vi,en,en-GB,en-US"},
    {"zh-CN", "zh-CN,en,en-GB,en-US"},
    {"zh-TW", "zh-TW,en,en-GB,en-US"},
};
// clang-format on

const Row* find_row(std::string_view tag) {
  const auto found =
      std::ranges::find(BROWSER_LANGUAGES, text::lower(tag), [](const Row& row) { return text::lower(row.tag); });
  return found == std::end(BROWSER_LANGUAGES) ? nullptr : found;
}

bool is_one_of(std::string_view text, std::initializer_list<std::string_view> list) {
  return std::ranges::find(list, text) != list.end();
}

// The row for a language that has none of its own: its nearest relative.
std::string nearest(std::string_view tag) {
  const std::string text = text::lower(tag);
  const auto parts = text::split(text, '-');
  std::string_view region, script;
  for (size_t i = 1; i < parts.size(); ++i) {
    if (region.empty() && (parts[i].size() == 2 || parts[i].size() == 3)) region = parts[i];
    if (script.empty() && parts[i].size() == 4) script = parts[i];
  }
  const std::string_view language = parts[0];
  if (language == "es") return region.empty() || region == "es" ? "es" : "es-419";
  if (language == "pt") return region == "br" ? "pt-BR" : "pt-PT";
  if (language == "zh") return script == "hant" || is_one_of(region, {"tw", "hk", "mo"}) ? "zh-TW" : "zh-CN";
  if (language == "en") return is_one_of(region, {"gb", "au", "ca", "ie", "in", "nz", "za"}) ? "en-GB" : "en-US";
  if (language == "no") return "nb";
  if (language == "iw") return "he";
  if (language == "tl") return "fil";
  return std::string(language);
}

std::atomic<bool> is_running;  // tests leave the user's files alone

files::Path languages_file() {
  return !is_running || data_folders::config().empty() ? files::Path()
                                                       : data_folders::config() / "browser-languages.json";
}

Tags texts(const json::Value& list) {
  Tags tags;
  for (const json::Value& item : list.items())
    if (item.kind() == json::Kind::Text) tags.emplace_back(item.text());
  return tags;
}

// Restores what the login page once reported, unless the system's languages have changed since.
bool restore(const Tags& system) {
  const auto text = languages_file().empty() ? std::nullopt : files::read(languages_file());
  const auto saved = text ? json::parse(*text) : json::parse("null");
  return saved && saved->kind() == json::Kind::Object && texts((*saved)["pc"]) == system &&
         fingerprint::set_languages(texts((*saved)["languages"]));
}

}

Tags browser_languages(std::string_view ui_language) {
  const Row* row = find_row(ui_language);
  if (!row) row = find_row(nearest(ui_language));
  if (!row) row = find_row("en-US");
  Tags tags;
  for (const std::string_view tag : text::split(row->languages, ',')) tags.emplace_back(tag);
  return tags;
}

void init() {
  is_running = true;
  const auto zone = platform::time_zone();
  if (!zone || !fingerprint::set_timezone(*zone))
    log::info(LOG, "identity: couldn't read the PC's time zone; sending none");
  const Tags system = platform::ui_languages();
  const bool restored = restore(system);
  if (!restored) fingerprint::set_languages(browser_languages(system.empty() ? "en-US" : system.front()));
  log::info(LOG, "identity: languages {} ({})", fmt::format("{}", fmt::join(fingerprint::languages(), ", ")),
            restored ? "as the login page reported them" : "from the PC's");
}

void apply_page_report(std::string_view text) {
  const auto report = json::parse(text);
  if (!report) return;
  const Tags languages = texts((*report)["languages"]);
  if (languages != fingerprint::languages() && fingerprint::set_languages(languages)) {
    log::info(LOG, "identity: languages {} (as the login page reports them)",
              fmt::format("{}", fmt::join(languages, ", ")));
    const json::Value kept = json::object({{"languages", languages}, {"pc", platform::ui_languages()}});
    if (!languages_file().empty()) files::replace(languages_file(), to_text(kept));  // else the page reports them again
  }
  const std::string zone((*report)["zone"].text());
  const auto known = fingerprint::timezone();
  if (known != zone && fingerprint::set_timezone(zone))
    log::info(LOG, "identity: the login page's time zone {}; using the page's",
              known ? "isn't the one the system named" : "is the only one known");
  discord::http::set_locale((*report)["locale"].text());
}

}
