#include "base/text/dates.h"

#include <map>
#include <memory>

#include <unicode/datefmt.h>
#include <unicode/timezone.h>

namespace text {

std::string localised_date(std::string_view locale, std::string_view fields, std::chrono::local_days day) {
  thread_local std::map<std::string, std::unique_ptr<icu::DateFormat>> formats;
  auto& format = formats[std::string(locale) + ' ' + std::string(fields)];
  if (!format) {
    UErrorCode problem = U_ZERO_ERROR;
    format.reset(icu::DateFormat::createInstanceForSkeleton(icu::UnicodeString::fromUTF8(fields),
                                                            icu::Locale::forLanguageTag(locale, problem), problem));
    if (!format) return {};
    format->setTimeZone(*icu::TimeZone::getGMT());  // the day is a local one already
  }
  icu::UnicodeString written;
  format->format(UDate(std::chrono::milliseconds(day.time_since_epoch()).count()), written);
  std::string text;
  return written.toUTF8String(text);
}

}
