/*
 * Turns spans of time into short texts, most of them translated. Some functions pick a row from a
 * table by its upper bound, others test the bounds in turn, and both then divide by a unit to fill
 * the sentence's gap. Some round to the nearest unit and others cut down, so 90 seconds is "2
 * minutes" from duration but "1 min ago" from age. The clock-like texts of media_duration and
 * time_left are plain digits.
 */
#include "text/format/durations.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <span>

#include <fmt/format.h>

#include "text/i18n.h"

namespace format {
namespace {

using i18n::translate;
using i18n::translate_format;

// A month is taken as 30 days and a year as 365; only returning_after counts calendar months.
constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR, WEEK = 7 * DAY, MONTH = 30 * DAY, YEAR = 365 * DAY;
// Marks the last row of a table, which takes every length left over.
constexpr int64_t EVER = std::numeric_limits<int64_t>::max();

struct Relative {
  int64_t below;  // seconds
  double unit;    // what the sentence's gap counts; 0: it has none
  const char *future, *past;
};
// Rows must rise by their bounds, since the first that fits is taken. Rows without a unit are
// whole sentences for about one unit.
constexpr Relative RELATIVE[] = {
    {45, 0, "in a few seconds", "a few seconds ago"},
    {90, 0, "in a minute", "a minute ago"},
    {45 * MINUTE, MINUTE, "in {n} minutes", "{n} minutes ago"},
    {90 * MINUTE, 0, "in an hour", "an hour ago"},
    {22 * HOUR, HOUR, "in {n} hours", "{n} hours ago"},
    {36 * HOUR, 0, "in a day", "a day ago"},
    {26 * DAY, DAY, "in {n} days", "{n} days ago"},
    {45 * DAY, 0, "in a month", "a month ago"},
    {320 * DAY, 30.4 * DAY, "in {n} months", "{n} months ago"},
    {548 * DAY, 0, "in a year", "a year ago"},
    {EVER, YEAR, "in {n} years", "{n} years ago"},
};

struct Length {
  int64_t below;  // seconds
  int64_t unit;
  const char* one;
  const char* many;
};
// Each bound is where the next unit begins, so cutting down gives at least 1. 364 days are still
// "12 months ago".
constexpr Length AGES[] = {
    {HOUR, MINUTE, "{n} min ago", "{n} mins ago"}, {DAY, HOUR, "{n} hr ago", "{n} hrs ago"},
    {MONTH, DAY, "{n} day ago", "{n} days ago"},   {YEAR, MONTH, "{n} month ago", "{n} months ago"},
    {EVER, YEAR, "{n} year ago", "{n} years ago"},
};
// The bounds are a little below a whole unit, so that rounding never gives "60 minutes".
constexpr Length DURATIONS[] = {
    {90, 1, "1 second", "{n} seconds"},
    {HOUR - 30, MINUTE, "1 minute", "{n} minutes"},
    {DAY - HOUR / 2, HOUR, "1 hour", "{n} hours"},
    {EVER, DAY, "1 day", "{n} days"},
};

struct Pair {
  int64_t below;
  int64_t unit;
  const char *brief, *one, *many;
};
// Above the first row, rounding gives at least 1 even at a row's start: 12 hours are 0.5 days,
// which rounds up to "1d ago".
constexpr Pair PAIRS[] = {
    {MINUTE, 1, "{n}s ago", "{n} second ago", "{n} seconds ago"},
    {HOUR, MINUTE, "{n}m ago", "{n} minute ago", "{n} minutes ago"},
    {12 * HOUR, HOUR, "{n}h ago", "{n} hour ago", "{n} hours ago"},
    {9 * DAY, DAY, "{n}d ago", "{n} day ago", "{n} days ago"},
    {4 * WEEK, WEEK, "{n}w ago", "{n} week ago", "{n} weeks ago"},
    {EVER, MONTH, "{n}mo ago", "{n} month ago", "{n} months ago"},
};

// Needs a last row with EVER. The second test lets that row match a length of EVER itself, which
// isn't below its bound; without it the end of the array would be dereferenced.
template <class Step, size_t N> const Step& step_for(const Step (&steps)[N], int64_t seconds) {
  return *std::ranges::find_if(steps, [&](const Step& step) { return seconds < step.below || step.below == EVER; });
}

// Halves round away from zero, so 90 seconds are 2 minutes.
int64_t nearest(int64_t seconds, double unit) {
  return std::llround(double(seconds) / unit);
}

std::string plain(const char* english) {
  return std::string(translate(english));
}

// Zero takes the plural text. The singular may spell out its 1 and have no gap for n.
std::string counted(const char* one, const char* many, int64_t n) {
  return translate_format(n == 1 ? one : many, {{"n", n}});
}

}

std::string relative_time(int64_t seconds_from_now) {
  // The lowest int64_t has no positive counterpart, so it is raised by one before abs.
  const int64_t length = std::abs(std::max(seconds_from_now, -EVER));
  const Relative& step = step_for(RELATIVE, length);
  // Exactly now counts as past: "a few seconds ago".
  const char* text = seconds_from_now > 0 ? step.future : step.past;
  if (step.unit == 0) return plain(text);
  // At 45 days the division gives 1.48, which would round to "1 months"; the floor of 2 keeps the
  // plural right.
  return translate_format(text, {{"n", std::max<int64_t>(nearest(length, step.unit), 2)}});
}

std::string age(uint64_t seconds) {
  if (seconds < MINUTE) return plain("just now");
  const int64_t length = int64_t(std::min<uint64_t>(seconds, EVER));
  const Length& step = step_for(AGES, length);
  return counted(step.one, step.many, length / step.unit);
}

std::string time_ago(int64_t unix_ms, int64_t now) {
  // A moment in the future, perhaps from a clock that runs ahead, counts as now.
  const int64_t seconds = std::max<int64_t>(now - unix_ms, 0) / 1000;
  if (seconds < MINUTE) return plain("just now");
  if (seconds < HOUR) return translate_format("{mins}m ago", {{"mins", seconds / MINUTE}});
  if (seconds < DAY) return translate_format("{hours}h ago", {{"hours", seconds / HOUR}});
  if (seconds < MONTH) return translate_format("{days}d ago", {{"days", seconds / DAY}});
  return plain("30d+ ago");
}

std::string short_relative_time(uint64_t elapsed_ms) {
  const int64_t seconds = int64_t(elapsed_ms / 1000);
  if (seconds < MINUTE) return plain("just now");
  if (seconds < HOUR) return translate_format("{n}m", {{"n", seconds / MINUTE}});
  if (seconds < DAY) return translate_format("{n}h", {{"n", seconds / HOUR}});
  return translate_format("{n}d", {{"n", seconds / DAY}});
}

RelativeTimePair relative_time_pair(int64_t seconds) {
  const Pair& step = step_for(PAIRS, seconds);
  // A negative length falls into the first row and is shown as 0 seconds.
  const int64_t n = nearest(std::max<int64_t>(seconds, 0), double(step.unit));
  return {translate_format(step.brief, {{"n", n}}), counted(step.one, step.many, n)};
}

// Uses the bounds of relative_time up to 36 hours, but without a direction, and counts days from
// there on.
std::string call_duration(uint64_t seconds) {
  const int64_t length = int64_t(std::min<uint64_t>(seconds, EVER));
  if (length < 45) return plain("a few seconds");
  if (length < 90) return plain("a minute");
  if (length < 45 * MINUTE) return translate_format("{minutes} minutes", {{"minutes", nearest(length, MINUTE)}});
  if (length < 90 * MINUTE) return plain("an hour");
  if (length < 22 * HOUR) return translate_format("{hours} hours", {{"hours", nearest(length, HOUR)}});
  if (length < 36 * HOUR) return plain("a day");
  return translate_format("{days} days", {{"days", nearest(length, DAY)}});
}

std::string duration(int64_t seconds) {
  const int64_t length = std::max<int64_t>(seconds, 0);
  const Length& step = step_for(DURATIONS, length);
  // Weeks are used only if the length is within a tenth of a day, 2.4 hours, of whole weeks. 14
  // days and 2 hours are "2 weeks", while 15 days stay "15 days".
  if (step.unit == DAY && length >= WEEK) {
    const int64_t weeks = nearest(length, WEEK);
    const double days_off = std::abs(double(length) / DAY - double(weeks) * 7);
    if (days_off < 0.1) return counted("1 week", "{n} weeks", weeks);
  }
  return counted(step.one, step.many, nearest(length, double(step.unit)));
}

std::string media_duration(double seconds) {
  // Converting a double beyond the range of int64_t is undefined, hence the upper limit.
  const int64_t all = seconds > 0 ? int64_t(std::min(seconds, 1e15)) : 0;  // also 0 for NaN
  if (all < HOUR) return fmt::format("{}:{:02}", all / MINUTE, all % MINUTE);
  // 3723 seconds give 1, then 123 / 60 = 2, then 3: "1:02:03".
  return fmt::format("{}:{:02}:{:02}", all / HOUR, all % HOUR / MINUTE, all % MINUTE);
}

std::string time_left(std::string_view timestamp, int64_t now) {
  if (timestamp.empty()) return "∞";
  const auto end = unix_ms_of(timestamp);
  if (!end) return "—";
  // An end that has passed shows as 00:00:00.
  const int64_t left = std::max<int64_t>(*end - now, 0) / 1000;
  const std::string clock = fmt::format("{:02}:{:02}:{:02}", left % DAY / HOUR, left % HOUR / MINUTE, left % MINUTE);
  return left < DAY ? clock : fmt::format("{}:{}", left / DAY, clock);
}

std::string returning_after(std::string_view last_played, std::string_view timestamp) {
  const auto then = written_date(last_played), now = written_date(timestamp);
  if (!then || !now) return {};
  const auto months_of = [](const std::chrono::year_month_day& date) {
    return int(date.year()) * 12 + int(unsigned(date.month()));
  };
  // The last month counts only once its day is reached: from January 31 to March 1 is 2 - 1 = 1
  // month.
  const int months = months_of(*now) - months_of(*then) - (now->day() < then->day());
  if (months > 0) return counted("Returning after 1 month", "Returning after {n} months", months);
  // Both timestamps can be dereferenced, because written_date has already accepted them through
  // the same parser.
  const int64_t passed = *unix_ms_of(timestamp) - *unix_ms_of(last_played);
  return counted("Returning after 1 day", "Returning after {n} days", std::max<int64_t>(passed / 1000 / DAY, 0));
}

}
