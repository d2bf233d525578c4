/*
 * Sorts each list under its language, handed over in reverse, and expects the written order back.
 */
#include <doctest/doctest.h>

#include "text/alphabet.h"
#include "text/i18n.h"

TEST_CASE("names are sorted as readers of the language expect it") {
  const struct {
    const char* language;
    std::vector<std::string> sorted;
  } cases[] = {
      {"de", {"anton", "Ärger", "Berta", "Strasse", "Straße", "Zorn", "Иван", "Йод"}},
      {"sv-SE", {"anton", "Berta", "Zorn", "Ärger"}},
      {"zh-CN", {"李", "王", "张"}},
  };
  for (const auto& [language, sorted] : cases) {
    INFO(std::string(language));
    i18n::set_language(language);
    std::vector<std::string> names(sorted.rbegin(), sorted.rend());
    i18n::sort_by_name(std::span(names), [](const std::string& name) { return name; });
    CHECK(names == sorted);
  }
  // The language is shared by the whole process, so a test that runs later would otherwise inherit
  // zh-CN.
  i18n::set_language("en-US");
}
