/*
 * Upper-cases UTF-8 text through ICU under the active locale, so the result follows whichever
 * language was set last.
 */
#include "text/capitals.h"

#include <unicode/locid.h>
#include <unicode/unistr.h>

#include "text/i18n.h"

namespace i18n {

std::string in_capitals(std::string_view text) {
  const icu::Locale locale(std::string(current_locale()).c_str());
  std::string capitals;
  return icu::UnicodeString::fromUTF8(text).toUpper(locale).toUTF8String(capitals);
}

}
