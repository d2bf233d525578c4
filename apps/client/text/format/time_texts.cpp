/*
 * Writes points in time as local clock times and dates, often worded by their distance in days
 * from a given now. Service timestamps, Unix milliseconds and Unix seconds are all turned into a
 * Moment first, and the texts are put together from its day and clock. An instant that can't be
 * converted gives an empty result, or its plain digits in a message's tag. The language and the
 * choice of 12 or 24 hours are read at each call, so a text made earlier doesn't follow a later
 * change. The way back, from local time to an instant, goes through from_local, which can fail.
 */
#include "text/format/time_texts.h"

#include <algorithm>

#include <fmt/format.h>

#include "local/prefs/applied.h"
#include "text/format/durations.h"
#include "text/i18n.h"

namespace format {
namespace {

using namespace std::chrono;
using i18n::translate;
using i18n::translate_format;

// A local time, split into its parts.
struct Moment {
  // floor rounds down before 1970 too, so the clock is never negative. The other two members are
  // computed from day, which therefore has to be declared first.
  explicit Moment(local_seconds time) : day(floor<days>(time)), date(day), clock(time - day) {}

  std::string written(DateLength length) const { return text::date(i18n::current_locale(), length, day); }

  local_days day;
  year_month_day date;
  hh_mm_ss<seconds> clock;
};

std::optional<Moment> moment_at(int64_t unix_ms) {
  const auto local = to_local(unix_ms);
  return local ? std::optional(Moment(*local)) : std::nullopt;
}

// The number comes out of a message, so it may be of any size.
std::optional<Moment> moment_at_seconds(int64_t seconds) {
  constexpr int64_t MOST = std::numeric_limits<int64_t>::max() / 1000;
  // The bounds keep the multiplication by 1000 from overflowing.
  return -MOST < seconds && seconds < MOST ? moment_at(seconds * 1000) : std::nullopt;
}

std::optional<Moment> moment_of(std::string_view timestamp) {
  const auto instant = unix_ms_of(timestamp);
  return instant ? moment_at(*instant) : std::nullopt;
}

std::string with_24_hours(const Moment& m) {
  return fmt::format("{:02}:{:02}", m.clock.hours().count(), m.clock.minutes().count());
}

// The two words are used as given, without translation, and are ignored with a clock of 24 hours.
// On the 12-hour clock, hour 0 is written as 12 and hour 13 as 1.
std::string clock_text(const Moment& m, std::string_view am = "AM", std::string_view pm = "PM") {
  if (prefs::applied().appearance.hour24) return with_24_hours(m);
  const auto hour = m.clock.hours();
  return fmt::format("{}:{:02} {}", make12(hour).count(), m.clock.minutes().count(), is_pm(hour) ? pm : am);
}

std::string clock_text_with_seconds(const Moment& m) {
  const auto [hour, minute, second] = std::tuple(m.clock.hours(), m.clock.minutes().count(), m.clock.seconds().count());
  if (prefs::applied().appearance.hour24) return fmt::format("{:02}:{:02}:{:02}", hour.count(), minute, second);
  return fmt::format("{}:{:02}:{:02} {}", make12(hour).count(), minute, second, is_pm(hour) ? "PM" : "AM");
}

Moment on_a_day(uint32_t minutes_after_midnight) {
  // The day is arbitrary, as callers use only the clock. No zone is applied, and 1440 or more
  // becomes midnight.
  return Moment(local_days{} + minutes(minutes_after_midnight < 1440 ? minutes_after_midnight : 0));
}

// Counts calendar days, not spans of 24 hours: from 23:59 to 00:01 is 1. Days to come are
// negative. If now can't be converted, the moment counts as today.
int days_before(const Moment& m, int64_t now) {
  const auto today = moment_at(now);
  return today ? int((today->day - m.day).count()) : 0;
}

// Only for 0 and 1; any other count would read as yesterday.
std::string since_yesterday(const Moment& m, int days_before) {
  return translate_format(days_before == 0 ? "Today at {time}" : "Yesterday at {time}", {{"time", clock_text(m)}});
}

}

std::string time_of_day(std::string_view timestamp) {
  const auto m = moment_of(timestamp);
  return m ? clock_text(*m) : "";
}

std::string clock_time(uint32_t minutes_after_midnight) {
  return clock_text(on_a_day(minutes_after_midnight));
}

std::string padded_clock_time(uint32_t minutes_after_midnight) {
  const std::string text = clock_text(on_a_day(minutes_after_midnight), "am", "pm");
  // A colon at index 1 means an hour of one digit: "9:15 am" becomes "09:15 am". With 24 hours the
  // hour already has two digits.
  return text.find(':') == 1 ? "0" + text : text;
}

std::string message_time(std::string_view timestamp, int64_t now) {
  const auto m = moment_of(timestamp);
  if (!m) return {};
  const int days = days_before(*m, now);
  if (days == 0) return clock_text(*m);
  // A day to come has a negative count and is written with its date, like the older ones.
  return days == 1 ? since_yesterday(*m, days) : m->written(DateLength::Numbers) + ", " + clock_text(*m);
}

std::string timestamp_label(std::string_view timestamp, int64_t now) {
  const auto m = moment_of(timestamp);
  if (!m) return {};
  const int days = days_before(*m, now);
  if (days == 0 || days == 1) return since_yesterday(*m, days);
  return m->written(DateLength::Numbers) + " " + clock_text(*m);
}

std::string log_time(int64_t unix_ms, int64_t now) {
  const auto m = moment_at(unix_ms);
  if (!m) return {};
  const int days = days_before(*m, now);
  if (days == 0 || days == 1) return since_yesterday(*m, days);
  // From 2 to 6 days back a weekday is unambiguous; 7 days back it would be the name of today.
  if (days < 0 || days > 6) return m->written(DateLength::Numbers);
  return translate_format("Last {day} at {time}", {{"day", m->written(DateLength::Weekday)}, {"time", clock_text(*m)}});
}

std::string event_time(int64_t unix_ms, int64_t now) {
  const auto m = moment_at(unix_ms);
  if (!m) return {};
  const int days = days_before(*m, now);
  // Looks ahead, unlike the functions above: -1 is tomorrow, and yesterday is written as a date.
  const bool is_near = days == 0 || days == -1;
  const std::string day =
      is_near ? std::string(translate(days == 0 ? "Today" : "Tomorrow")) : m->written(DateLength::ShortWithWeekday);
  return translate_format("{day} at {time}", {{"day", day}, {"time", clock_text(*m)}});
}

std::string muted_until(std::string_view timestamp, int64_t now) {
  const auto m = moment_of(timestamp);
  if (!m) return {};
  // Uses 24 hours whatever the user's setting. The date is added for any day but today, whether
  // past or to come.
  const std::string time = with_24_hours(*m);
  return translate_format("Muted until {when}",
                          {{"when", days_before(*m, now) ? m->written(DateLength::Numbers) + ", " + time : time}});
}

std::string full_time(int64_t seconds) {
  const auto m = moment_at_seconds(seconds);
  return m ? m->written(DateLength::Full) + " " + with_24_hours(*m) : "";
}

std::string timestamp_tag(int64_t seconds, char32_t style, int64_t now) {
  const auto m = moment_at_seconds(seconds);
  // Has to precede the styles: numbers too large for a date end here, so the subtraction for U'R'
  // can't overflow.
  if (!m) return std::to_string(seconds);

  switch (style) {
  case U'R':
    return relative_time(seconds - now / 1000);
  case U't':
    return clock_text(*m);
  case U'T':
    return clock_text_with_seconds(*m);
  case U'd':
    return m->written(DateLength::MessageNumbers);
  case U'D':
    return m->written(DateLength::MessageLong);
  case U'F':
    return m->written(DateLength::MessageFull) + " " + clock_text(*m);
  // Covers U'f' as well as styles that aren't known.
  default:
    return m->written(DateLength::MessageLong) + " " + clock_text(*m);
  }
}

std::string date(int64_t unix_ms, DateLength length) {
  const auto m = moment_at(unix_ms);
  return m ? m->written(length) : "";
}

std::string day_label(int64_t unix_ms, int64_t now) {
  const auto m = moment_at(unix_ms);
  if (!m) return {};
  const int days = days_before(*m, now);
  if (days == 0 || days == 1) return std::string(translate(days == 0 ? "Today" : "Yesterday"));
  return m->written(DateLength::Numbers);
}

// The date in the machine's zone, which near midnight can differ from the one written in the
// timestamp.
std::optional<year_month_day> local_date_of(std::string_view timestamp) {
  const auto m = moment_of(timestamp);
  return m ? std::optional(m->date) : std::nullopt;
}

std::optional<discord::model::Snowflake> date_to_snowflake(year_month_day date) {
  const auto midnight = from_local(local_days(date));
  // Midnight may not exist on a day when the clocks change, and ids can't express a time before
  // their epoch.
  if (!midnight || *midnight < discord::model::EPOCH_MS) return {};
  return discord::model::snowflake_at(*midnight);
}

std::vector<SchedulePreset> schedule_presets(int64_t now) {
  const auto today = moment_at(now);
  if (!today) return {};

  std::vector<SchedulePreset> presets;
  const auto add = [&](const char* label, const char* day_word, local_seconds time) {
    const auto instant = from_local(time);
    // Skips local times that the clocks leap over, and instants already in the list. The first
    // label stays: on a Sunday, "Tomorrow at 9:00" is added before Monday's and wins.
    if (!instant || std::ranges::find(presets, *instant, &SchedulePreset::unix_ms) != presets.end()) return;
    const std::string day(day_word ? translate(day_word) : "");
    presets.push_back({translate_format(label, {{"day", day}, {"time", clock_text(Moment(time))}}), *instant});
  };
  for (const hours hour : {9h, 13h}) {
    // Comparing whole hours is enough because the suggestions are on the hour: at 8:59 nine
    // o'clock is still today, at 9:00 it is tomorrow.
    const bool today_still = today->clock.hours() < hour;
    add("{day} at {time}", today_still ? "Today" : "Tomorrow", today->day + days(today_still ? 0 : 1) + hour);
  }
  // The difference of weekdays is 0 to 6 days: 4 on a Thursday, 0 on a Monday, when the following
  // week is meant instead.
  const days to_monday = Monday - weekday(today->day);
  add("Monday at {time}", nullptr, today->day + (to_monday == days(0) ? days(7) : to_monday) + 9h);
  return presets;
}

std::string schedule_time(int64_t unix_ms) {
  const auto m = moment_at(unix_ms);
  if (!m) return {};
  return translate_format("{date} at {time}",
                          {{"date", m->written(DateLength::LongWithoutYear)}, {"time", clock_text(*m, "am", "pm")}});
}

}
