/*
 * Lists the languages that can be chosen, with the code, the name in the language itself and the
 * English name of each. The table is inline and constexpr, so the files that include it share one
 * copy and can use it at compile time.
 */
#pragma once

#include <string_view>

namespace i18n {

// The rows of LOCALES fill these fields by position, so their order matters. Some codes have a
// region and some don't, such as "sv-SE" and "de".
struct Locale {
  std::string_view code, native_name;
  const char* english_name;
};

// The languages of the service, in the order of its lists.
inline constexpr Locale LOCALES[] = {
    {"id", "Bahasa Indonesia", "Indonesian"},
    {"da", "Dansk", "Danish"},
    {"de", "Deutsch", "German"},
    {"en-GB", "English, UK", "English, UK"},
    {"en-US", "English, USA", "English, US"},
    {"es-ES", "Español", "Spanish"},
    {"es-419", "Español, LATAM", "Spanish, LATAM"},
    {"fr", "Français", "French"},
    {"hr", "Hrvatski", "Croatian"},
    {"it", "Italiano", "Italian"},
    {"lt", "Lietuviškai", "Lithuanian"},
    {"hu", "Magyar", "Hungarian"},
    {"nl", "Nederlands", "Dutch"},
    {"no", "Norsk", "Norwegian"},
    {"pl", "Polski", "Polish"},
    {"pt-BR", "Português do Brasil", "Portuguese, Brazilian"},
    {"ro", "Română", "Romanian, Romania"},
    {"fi", "Suomi", "Finnish"},
    {"sv-SE", "Svenska", "Swedish"},
    {"vi", "Tiếng Việt", "Vietnamese"},
    {"tr", "Türkçe", "Turkish"},
    {"cs", "Čeština", "Czech"},
    {"el", "Ελληνικά", "Greek"},
    {"bg", "български", "Bulgarian"},
    {"ru", "Русский", "Russian"},
    {"uk", "Українська", "Ukrainian"},
    {"hi", "हिन्दी", "Hindi"},
    {"th", "ไทย", "Thai"},
    {"zh-CN", "中文", "Chinese, China"},
    {"ja", "日本語", "Japanese"},
    {"zh-TW", "繁體中文", "Chinese, Taiwan"},
    {"ko", "한국어", "Korean"},
};

}
