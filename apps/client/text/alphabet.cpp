/*
 * Turns names into sort keys by ICU's rules for the current interface language, or into lower case
 * if there is no collator. Only keys made under the same language can be compared with each other.
 */
#include "text/alphabet.h"

#include <array>
#include <memory>

#include <unicode/coll.h>
#include <unicode/unistr.h>

#include "base/text/characters.h"
#include "text/i18n.h"

namespace i18n {
namespace {

const icu::Collator* collator() {
  // One collator per thread, made anew only when the language has changed.
  thread_local std::string locale;
  thread_local std::unique_ptr<icu::Collator> collator;
  if (locale == current_locale()) return collator.get();
  locale = current_locale();
  UErrorCode error = U_ZERO_ERROR;
  collator.reset(icu::Collator::createInstance(icu::Locale::forLanguageTag(locale, error), error));
  return collator.get();
}

}

std::string place_in_alphabet(std::string_view name) {
  const icu::Collator* order = collator();
  if (!order) return text::lower(name);
  const auto letters = icu::UnicodeString::fromUTF8(icu::StringPiece(name.data(), int32_t(name.size())));
  // A first guess at the size: 20 bytes for a name of 4. If the key needs 25, getSortKey returns
  // 25, and a second call fills the grown buffer; a shorter key is cut to its length.
  std::string key(name.size() * 3 + 8, '\0');
  const auto fill = [&] {
    return order->getSortKey(letters, reinterpret_cast<uint8_t*>(key.data()), int32_t(key.size()));
  };
  const auto length = size_t(fill());
  const bool is_whole = length <= key.size();
  key.resize(length);
  if (!is_whole) fill();
  return key;
}

}
