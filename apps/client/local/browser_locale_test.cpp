#include <doctest/doctest.h>
#include <fmt/format.h>

#include "discord/api/fingerprint.h"
#include "local/browser_locale.h"

TEST_CASE("the service hears the languages that a browser would send") {
  constexpr const char* CASES[][2] = {
      {"fr-CA", "fr-CA,fr,fr-FR,en-CA,en,en-US,en-GB"},
      {"EN-au", "en-GB,en,en-US"},
      {"es-MX", "es-419,es,es-ES,en,en-GB,en-US"},
      {"pt", "pt-PT,pt,pt-BR,en,en-US,en-GB"},
      {"zh-Hant-HK", "zh-TW,en,en-GB,en-US"},
      {"zh-Hans-CN", "zh-CN,en,en-GB,en-US"},
      {"nb-NO", "nb,no,en,en-GB,en-US"},
      {"kok-IN", "kok,en-IN,en,en-GB,en-US"},
      {"xx-YY", "en-US,en"},
  };
  for (const auto& [language, sent] : CASES) {
    CAPTURE(language);
    CHECK(fmt::format("{}", fmt::join(browser_locale::browser_languages(language), ",")) == sent);
  }
}

TEST_CASE("the login page's report replaces what is known, and odd parts of it change nothing") {
  namespace fingerprint = discord::fingerprint;
  browser_locale::apply_page_report(R"({"languages": ["de", "en"], "zone": "Europe/Berlin", "locale": "de"})");
  browser_locale::apply_page_report(R"({"languages": [], "zone": null, "locale": 5})");
  browser_locale::apply_page_report("no JSON");
  CHECK(fingerprint::languages() == std::vector<std::string>{"de", "en"});
  CHECK(fingerprint::timezone() == "Europe/Berlin");
  CHECK(discord::http::locale() == "de");
  fingerprint::set_languages({"en-US", "en"});
}
