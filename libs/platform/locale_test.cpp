#include <cstdlib>

#include <doctest/doctest.h>

#include "platform/locale.h"

TEST_CASE("languages and time zone are those that other programs go by") {
  const auto set = [](const char* name, const char* value) { ::setenv(name, value, 1); };
  struct Case {
    const char *language, *locale;
    std::vector<std::string> tags;
  };
  const Case cases[] = {{"", "pt_BR.UTF-8", {"pt-BR"}},
                        {"de_AT:de:en", "de_AT.UTF-8", {"de-AT", "de", "en"}},
                        {"", "sr_RS.UTF-8@latin", {"sr-Latn-RS"}},
                        {"de", "C.UTF-8", {}}};
  for (const auto& [language, locale, tags] : cases) {
    set("LANGUAGE", language);
    set("LC_ALL", locale);
    CHECK(platform::ui_languages() == tags);
  }
  for (const char* name : {"LANGUAGE", "LC_ALL"}) ::unsetenv(name);
  set("TZ", ":Europe/Berlin");
  CHECK(platform::time_zone() == "Europe/Berlin");
  set("TZ", "/usr/share/zoneinfo/Asia/Tokyo");
  CHECK(platform::time_zone() == "Asia/Tokyo");
  ::unsetenv("TZ");
}
