/*
 * Writes a day either with strftime, for English, or with an ICU format that is chosen by locale
 * and by the fields wanted. A table gives both patterns for each length. ICU formats are kept for
 * each thread after their first use, and the result is empty if none could be made.
 */
#include "base/text/dates.h"

#include <algorithm>
#include <ctime>
#include <map>
#include <memory>
#include <utility>

#include <unicode/datefmt.h>
#include <unicode/timezone.h>

namespace text {
namespace {

using std::chrono::weekday, std::chrono::year_month_day;

struct Pattern {
  DateLength length;
  const char* english;  // for strftime; null: ICU's
  const char* fields;   // for ICU, which knows the order of each other language
};
// Every DateLength needs a row, because date() uses what it finds here without checking.
constexpr Pattern PATTERNS[] = {
    {DateLength::DayAndMonth, "%d/%m", "MMdd"},
    {DateLength::TwoDigitYear, "%d/%m/%y", "yyMMdd"},
    {DateLength::Numbers, "%d/%m/%Y", "yMMdd"},
    {DateLength::Short, "%-d %b %Y", "yMMMd"},
    {DateLength::Long, "%-d %B %Y", "yMMMMd"},
    {DateLength::Full, "%A, %-d %B %Y", "yMMMMEEEEd"},
    {DateLength::ShortWithWeekday, "%a %-d %b", "MMMEd"},
    {DateLength::LongWithoutYear, "%-d %B", "MMMMd"},
    {DateLength::ShortMonthAndYear, "%b %Y", "yMMM"},
    {DateLength::MonthAndYear, "%B %Y", "yMMMM"},
    {DateLength::Weekday, "%A", "EEEE"},
    {DateLength::WeekdayOverCalendar, "%a", "EEEEEE"},
    {DateLength::MessageNumbers, "%m/%d/%Y", "yMMdd"},
    {DateLength::MessageLong, "%B %-d, %Y", "yMMMMd"},
    {DateLength::MessageFull, "%A, %B %-d, %Y", "yMMMMEEEEd"},
    {DateLength::Profile, nullptr, "yMMMd"},
};

// strftime works nothing out by itself, so the weekday has to be filled in too. Years count from
// 1900 and months from 0: Thursday, 7 March 2024 is 124, 2, 7 and weekday 4. The names come from
// the process's LC_TIME locale.
std::string in_english(const char* pattern, std::chrono::local_days day) {
  const year_month_day date(day);
  std::tm parts{};
  parts.tm_year = int(date.year()) - 1900;
  parts.tm_mon = int(unsigned(date.month())) - 1;
  parts.tm_mday = int(unsigned(date.day()));
  parts.tm_wday = int(weekday(day).c_encoding());
  char text[100];
  return {text, std::strftime(text, sizeof text, pattern, &parts)};
}

std::unique_ptr<icu::DateFormat> format_of(const std::string& locale, const char* fields) {
  UErrorCode problem = U_ZERO_ERROR;
  std::unique_ptr<icu::DateFormat> format(icu::DateFormat::createInstanceForSkeleton(
      icu::UnicodeString::fromUTF8(fields), icu::Locale::forLanguageTag(locale, problem), problem));
  // The day is passed as its midnight in GMT. In a zone west of there, the format would write the
  // day before.
  if (format) format->setTimeZone(*icu::TimeZone::getGMT());  // the day is already a local one
  return format;
}

}

std::string date(std::string_view locale, DateLength length, std::chrono::local_days day) {
  const Pattern& pattern = *std::ranges::find(PATTERNS, length, &Pattern::length);
  // Takes in "en-GB" and "en-US" alike. Only Profile has no English pattern and goes on to ICU,
  // where the two differ.
  if (pattern.english && locale.starts_with("en")) {
    std::string written = in_english(pattern.english, day);
    // strftime has no weekday of two letters, so "Thu" is cut to "Th".
    if (length == DateLength::WeekdayOverCalendar) written.resize(2);
    return written;
  }

  thread_local std::map<std::pair<std::string, DateLength>, std::unique_ptr<icu::DateFormat>> formats;
  // The entry is made with a null format and filled just below. If that fails the null stays, so
  // the same locale and length aren't tried again on this thread.
  const auto [known, is_new] = formats.try_emplace({std::string(locale), length});
  if (is_new) known->second = format_of(known->first.first, pattern.fields);
  if (!known->second) return {};
  icu::UnicodeString written;
  // ICU counts milliseconds since 1970: 7 March 2024 is day 19789, which gives 1709769600000.
  known->second->format(UDate(std::chrono::milliseconds(day.time_since_epoch()).count()), written);
  std::string text;
  return written.toUTF8String(text);
}

}
