/*
 * Checks the texts for times, durations, numbers and prices, and the conversions between local
 * time and instants beneath them. Most cases are tables of an input and its expected text, run
 * through in a loop. The zone, the clock setting and the language belong to the whole process: a
 * Zone object sets the first and on its end resets the first two, while cases that change the
 * language set en-US again themselves. Tests that depend on the local day or hour therefore need a
 * Zone in scope.
 */
#include <array>
#include <cstdlib>
#include <ctime>

#include <doctest/doctest.h>

#include "local/prefs/applied.h"
#include "text/format/durations.h"
#include "text/format/number_texts.h"
#include "text/format/time_texts.h"
#include "text/i18n.h"

using namespace format;
using namespace std::chrono_literals;
using std::chrono::January, std::chrono::March, std::chrono::July, std::chrono::October, std::chrono::local_days;

namespace {

// Changes the setting of the whole program.
void set_clock(bool hour24) {
  // The settings are replaced as a whole; those not named here get their defaults.
  prefs::set_applied({.appearance = {.hour24 = hour24}});
}

// A zone two hours east of UTC, or one with a summer time.
struct Zone {
  // In TZ the sign is turned round: "UTC-2" is two hours ahead of UTC, written +02:00 in
  // timestamps.
  explicit Zone(const char* name = "UTC-2") { set(name); }
  // Also runs when a REQUIRE ends the case early. It resets the clock too, so a case with a Zone
  // may call set_clock without tidying up.
  ~Zone() {
    unsetenv("TZ");
    tzset();
    set_clock(false);
  }
  static void set(const char* name) {
    setenv("TZ", name, 1);
    // Makes the C library read the changed variable.
    tzset();
  }
};

int64_t at(std::string_view timestamp) {
  // Throws for a timestamp that can't be read, so a slip in the test data fails the case instead
  // of comparing a wrong number.
  return unix_ms_of(timestamp).value();
}

// In seconds; functions that take milliseconds need them times 1000.
constexpr int64_t HOUR = 3600, DAY = 86400;

}

TEST_CASE("timestamps: the forms that the service writes") {
  CHECK(at("1970-01-01T00:00:01+00:00") == 1000);
  // 10:15:30 less 5:30 is 04:45:30 in UTC, and the digits after the milliseconds are cut off.
  CHECK(at("2024-03-07T10:15:30.123456+05:30") == at("2024-03-07T04:45:30.123Z"));
  // Among these are a day that doesn't exist, a missing time or zone, an hour of 25, a trailing
  // space, a dot without digits and a signed year.
  for (const char* text :
       {"", "yesterday", "2024-02-30T00:00:00Z", "2024-03-07", "2024-03-07T10:15:30", "2024-03-07T25:00:00Z",
        "2024-03-07T10:15:30Z ", "2024-03-07T10:15:30.Z", "-024-03-07T10:15:30Z"})
    CHECK_MESSAGE(!unix_ms_of(text), std::string(text));
}

TEST_CASE("time texts: a message's time names the day when it is another one") {
  const Zone zone;
  const int64_t now = at("2025-01-01T12:00:00+02:00");
  struct Case {
    const char *timestamp, *message, *label, *log;
  };
  // 21:59 in UTC is 23:59 of the day before in this zone. 28 December is four days back, near
  // enough for the log to name the weekday, while the other two texts already write the date.
  constexpr Case CASES[] = {
      {"2025-01-01T09:05:00+02:00", "9:05 AM", "Today at 9:05 AM", "Today at 9:05 AM"},
      {"2024-12-31T21:59:00Z", "Yesterday at 11:59 PM", "Yesterday at 11:59 PM", "Yesterday at 11:59 PM"},
      {"2024-12-28T00:00:00+02:00", "28/12/2024, 12:00 AM", "28/12/2024 12:00 AM", "Last Saturday at 12:00 AM"},
      {"2024-03-07T15:07:00+02:00", "07/03/2024, 3:07 PM", "07/03/2024 3:07 PM", "07/03/2024"},
  };
  for (const auto& [timestamp, message, label, log] : CASES) {
    CHECK(message_time(timestamp, now) == message);
    CHECK(timestamp_label(timestamp, now) == label);
    CHECK(log_time(at(timestamp), now) == log);
  }
  // Not set back here, as the end of zone does that.
  set_clock(true);
  CHECK(message_time("2025-01-01T09:05:00+02:00", now) == "09:05");
  CHECK(message_time("nonsense", now) == "");
}

TEST_CASE("time texts: the tags of a message") {
  const Zone zone;
  constexpr int64_t TIME = 1709816707;  // 7 March 2024, 13:05:07 UTC
  struct Case {
    char32_t style;
    const char *with_12_hours, *with_24_hours;
  };
  // The tags have their own order with the month first, so U'd' gives 03/07 where other texts have
  // 07/03. U'?' is no known style and reads like U'f'.
  constexpr Case CASES[] = {
      {U't', "3:05 PM", "15:05"},
      {U'T', "3:05:07 PM", "15:05:07"},
      {U'd', "03/07/2024", "03/07/2024"},
      {U'D', "March 7, 2024", "March 7, 2024"},
      {U'f', "March 7, 2024 3:05 PM", "March 7, 2024 15:05"},
      {U'?', "March 7, 2024 3:05 PM", "March 7, 2024 15:05"},
      {U'F', "Thursday, March 7, 2024 3:05 PM", "Thursday, March 7, 2024 15:05"},
      {U'R', "2 hours ago", "2 hours ago"},
  };
  for (const bool long_clock : {false, true}) {
    set_clock(long_clock);
    for (const Case& tag : CASES)
      CHECK(timestamp_tag(TIME, tag.style, (TIME + 7200) * 1000) ==
            (long_clock ? tag.with_24_hours : tag.with_12_hours));
  }
  // The smallest number and 2^60 are beyond the bounds for the multiplication. The middle one is
  // within them and has to be refused by the conversion to local time. U'R' gives the digits too,
  // though it needs no date.
  for (const int64_t beyond : {std::numeric_limits<int64_t>::min(), int64_t(-5'000'000'000'000), int64_t(1) << 60})
    for (const char32_t style : {U'R', U'f'}) CHECK(timestamp_tag(beyond, style) == std::to_string(beyond));
}

TEST_CASE("time texts: dates") {
  const Zone zone;
  const int64_t now = at("2024-03-07T12:00:00Z");
  CHECK(date(now) == "7 Mar 2024");
  CHECK(day_label(now - DAY * 1000, now) == "Yesterday");
  // 23:30 in UTC is 01:30 of the next day here.
  CHECK(local_date_of("2024-03-07T23:30:00+00:00") == 2024y / March / 8);
  // 785 is 13 × 60 + 5.
  CHECK(clock_time(785) == "1:05 PM");
  // One past the last minute of a day, which counts as 0.
  CHECK(clock_time(1440) == "12:00 AM");
  CHECK(padded_clock_time(555) == "09:15 am");
  CHECK(event_time(at("2024-03-08T09:00:00Z"), now) == "Tomorrow at 11:00 AM");
  CHECK(event_time(at("2024-03-12T09:00:00Z"), now) == "Tue 12 Mar at 11:00 AM");
  // 24 hours, although the clock is set to 12. An event five hours later, in the next line, falls
  // on the next local day and so gets its date.
  CHECK(muted_until("2024-03-07T18:00:00Z", now) == "Muted until 20:00");
  CHECK(muted_until("2024-03-07T23:00:00Z", now) == "Muted until 08/03/2024, 01:00");
}

TEST_CASE("time texts: a language has one order of day, month and year for all lengths") {
  // Noon in UTC is the same date in zones less than twelve hours away, so this case does without a
  // Zone.
  const int64_t noon = at("2024-03-07T12:00:00Z");
  // Static, so that the local struct below may use it for the size of its array.
  static constexpr DateLength LENGTHS[] = {DateLength::DayAndMonth, DateLength::TwoDigitYear, DateLength::Numbers,
                                           DateLength::Short,       DateLength::Long,         DateLength::Full,
                                           DateLength::Profile};
  struct Case {
    const char* locale;
    // In the order of LENGTHS; the loop pairs the two by index.
    std::array<const char*, std::size(LENGTHS)> written;
  };
  // In en-US only the last of these lengths puts the month first.
  constexpr Case CASES[] = {
      {"en-US",
       {"07/03", "07/03/24", "07/03/2024", "7 Mar 2024", "7 March 2024", "Thursday, 7 March 2024", "Mar 7, 2024"}},
      {"en-GB",
       {"07/03", "07/03/24", "07/03/2024", "7 Mar 2024", "7 March 2024", "Thursday, 7 March 2024", "7 Mar 2024"}},
      {"de",
       {"07.03.", "07.03.24", "07.03.2024", "7. März 2024", "7. März 2024", "Donnerstag, 7. März 2024",
        "7. März 2024"}},
      {"el",
       {"07/03", "07/03/24", "07/03/2024", "7 Μαρ 2024", "7 Μαρτίου 2024", "Πέμπτη 7 Μαρτίου 2024", "7 Μαρ 2024"}},
      {"ja", {"03/07", "24/03/07", "2024/03/07", "2024年3月7日", "2024年3月7日", "2024年3月7日木曜日", "2024年3月7日"}},
  };
  for (const Case& language : CASES) {
    i18n::set_language(language.locale);
    for (size_t i = 0; i < std::size(LENGTHS); ++i) CHECK(date(noon, LENGTHS[i]) == language.written[i]);
  }
  i18n::set_language("en-GB");
  CHECK(date(at("2025-09-07T12:00:00Z"), DateLength::Profile) == "7 Sept 2025");
  i18n::set_language("en-US");
}

TEST_CASE("time texts: the first id of a day") {
  const Zone zone;
  CHECK_FALSE(date_to_snowflake(2015y / January / 1));  // ids begin at midnight in UTC, two hours later
  const auto id = date_to_snowflake(2024y / March / 7);
  REQUIRE(id);
  // The id holds the local midnight, which is 22:00 of 6 March in UTC.
  CHECK(discord::model::created_ms(*id) == at("2024-03-07T00:00:00+02:00"));
}

TEST_CASE("local time: hours that the clocks leap over or repeat") {
  // One hour ahead of UTC and two in summer, changing on the last Sundays of March and October.
  const Zone zone("CET-1CEST,M3.5.0,M10.5.0/3");
  // The clocks go from 2:00 to 3:00 that night, so 2:30 doesn't exist.
  CHECK_FALSE(from_local(local_days(2024y / March / 31) + 2h + 30min));
  // 2:30 comes twice, and the first one, still in summer time, is expected.
  CHECK(from_local(local_days(2024y / October / 27) + 2h + 30min) == at("2024-10-27T02:30:00+02:00"));
  CHECK(from_local(local_days(2024y / July / 1) + 12h) == at("2024-07-01T10:00:00Z"));
}

TEST_CASE("time texts: when a message may be sent later") {
  const Zone zone;
  struct Case {
    const char* now;
    std::vector<std::string> labels;
  };
  // 7 March 2024 is a Thursday. One minute moves the nine o'clock suggestion to tomorrow while the
  // one for 13:00 stays. On the Sunday, Monday at nine is the same instant as tomorrow at nine and
  // is left out.
  const Case cases[] = {
      {"2024-03-07T08:59:00+02:00", {"Today at 9:00 AM", "Today at 1:00 PM", "Monday at 9:00 AM"}},
      {"2024-03-07T09:00:00+02:00", {"Tomorrow at 9:00 AM", "Today at 1:00 PM", "Monday at 9:00 AM"}},
      {"2024-03-10T20:00:00+02:00", {"Tomorrow at 9:00 AM", "Tomorrow at 1:00 PM"}},  // a Sunday
  };
  for (const auto& [now, labels] : cases) {
    std::vector<std::string> shown;
    for (const auto& preset : schedule_presets(at(now))) shown.push_back(preset.label);
    CHECK(shown == labels);
  }
  // On a Monday the last suggestion is a week later, even though nine o'clock is still to come.
  CHECK(schedule_presets(at("2024-03-11T08:00:00+02:00")).back().unix_ms == at("2024-03-18T09:00:00+02:00"));
  CHECK(schedule_time(at("2024-03-05T14:30:00+02:00")) == "5 March at 2:30 pm");
}

TEST_CASE("durations: times from now") {
  struct Case {
    int64_t seconds;
    const char* text;
  };
  // Positive is the future, and 0 counts as past. The values sit at the edges where the unit
  // changes or the number is rounded: 2670 seconds are 44.5 minutes and become 45, while 2700 are
  // already an hour; 36 hours are 1.5 days and become 2.
  constexpr Case CASES[] = {
      {0, "a few seconds ago"},  {44, "in a few seconds"},
      {45, "in a minute"},       {90, "in 2 minutes"},
      {2670, "in 45 minutes"},   {2700, "in an hour"},
      {-5400, "2 hours ago"},    {DAY, "in a day"},
      {36 * HOUR, "in 2 days"},  {26 * DAY, "in a month"},
      {45 * DAY, "in 2 months"}, {547 * DAY, "in a year"},
      {548 * DAY, "in 2 years"}, {-20 * 365 * DAY, "20 years ago"},
  };
  for (const auto& [seconds, text] : CASES) CHECK(relative_time(seconds) == text);
}

TEST_CASE("durations: ages and lengths") {
  struct Case {
    std::string shown;
    const char* text;
  };
  // Many values are the last before a change: 3569 seconds round to 59 minutes, but 3570 are 59.5,
  // which would round to 60 and so become an hour. 10 days stay days, because only whole weeks are
  // written as weeks. From 31 January to 29 February no full month has passed, so days are
  // counted; to 31 March it is two months.
  const Case cases[] = {
      {age(59), "just now"},
      {age(60), "1 min ago"},
      {age(2 * HOUR), "2 hrs ago"},
      {age(364 * DAY), "12 months ago"},
      {age(365 * DAY), "1 year ago"},
      {time_ago(0, 59'999), "just now"},
      {time_ago(0, 3'599'999), "59m ago"},
      {time_ago(0, 30 * DAY * 1000 - 1), "29d ago"},
      {time_ago(0, 30 * DAY * 1000), "30d+ ago"},
      {time_ago(1000, 0), "just now"},
      {short_relative_time(86'399'999), "23h"},
      {call_duration(44), "a few seconds"},
      {call_duration(2699), "45 minutes"},
      {call_duration(5400), "2 hours"},
      {call_duration(129'600), "2 days"},
      {duration(-5), "0 seconds"},
      {duration(1), "1 second"},
      {duration(90), "2 minutes"},
      {duration(3569), "59 minutes"},
      {duration(3570), "1 hour"},
      {duration(84'600), "1 day"},
      {duration(7 * DAY), "1 week"},
      {duration(14 * DAY), "2 weeks"},
      {duration(10 * DAY), "10 days"},
      {media_duration(59.9), "0:59"},
      {media_duration(3600), "1:00:00"},
      {media_duration(-1), "0:00"},
      {time_left("", 0), "∞"},
      {time_left("soon", 0), "—"},
      {time_left("1970-01-03T01:02:03Z", 0), "2:01:02:03"},
      {time_left("1970-01-01T00:00:00Z", 5000), "00:00:00"},
      {returning_after("2024-01-31T00:00:00Z", "2024-02-29T00:00:00Z"), "Returning after 29 days"},
      {returning_after("2024-01-31T00:00:00Z", "2024-03-31T00:00:00Z"), "Returning after 2 months"},
  };
  for (const auto& [shown, text] : cases) CHECK(shown == text);
}

TEST_CASE("numbers and prices are written as the language does") {
  struct Case {
    const char *locale, *number, *price;
  };
  constexpr Case CASES[] = {{"de", "1.450", "4,99\u00a0€"},
                            {"fr", "1\u00a0450", "4,99\u00a0€"},
                            {"pt-BR", "1.450", "€\u00a04,99"},
                            {"ja", "1,450", "€4.99"}};
  for (const auto& [locale, number, price] : CASES) {
    i18n::set_language(locale);
    CHECK(format::thousands(1450) == number);
    // The amount is in the currency's smallest unit, and the last value says how many of its
    // digits are decimals: 499 with 2 is 4.99.
    CHECK(format::price({499, "eur", 2}) == price);
  }
  i18n::set_language("ru");
  // Russian picks the noun's form by the number, here the one for an ending of 2. The number
  // arrives already formatted, so the choice has to work in spite of the space within it.
  CHECK(i18n::translate_format("{n} Followers", {{"n", format::thousands(1452)}}) == "1\u00a0452 подписчика");
  i18n::set_language("en-US");
}

TEST_CASE("durations: the brief and the full form go by the same unit") {
  struct Case {
    int64_t seconds;
    const char *brief, *full;
  };
  // Here a positive number is the past, the reverse of relative_time, and a negative one counts as
  // 0. 43'199 seconds still round to 12 hours, and one second more is a day.
  constexpr Case CASES[] = {
      {-9, "0s ago", "0 seconds ago"},      {1, "1s ago", "1 second ago"},   {90, "2m ago", "2 minutes ago"},
      {43'199, "12h ago", "12 hours ago"},  {43'200, "1d ago", "1 day ago"}, {9 * DAY, "1w ago", "1 week ago"},
      {28 * DAY, "1mo ago", "1 month ago"},
  };
  for (const auto& [seconds, brief, full] : CASES) {
    const auto pair = relative_time_pair(seconds);
    CHECK(pair.brief == brief);
    CHECK(pair.full == full);
  }
}

TEST_CASE("number texts") {
  struct Case {
    std::string shown;
    const char* text;
  };
  // Units change at 1024, so 1023 is still in bytes. 1905 and 5 check that zeros after the point
  // are kept, and the last price that an exponent of 20 is written with fewer decimals.
  const Case cases[] = {
      {file_size(1023), "1023 bytes"},
      {file_size(1536), "1.5 KB"},
      {file_size(1 << 20), "1.0 MB"},
      {thousands(0), "0"},
      {thousands(999), "999"},
      {thousands(1000), "1,000"},
      {thousands(1234567), "1,234,567"},
      {price({1999, "USD", 2}), "$19.99"},
      {price({1905, "chf", 2}), "19.05 CHF"},
      {price({5, "gbp", 2}), "£0.05"},
      {price({1200, "jpy", 0}), "¥1,200"},
      {price({1450, "discord_orb", 0}), "1,450 Orbs"},
      {price({1, "eur", 20}), "€0.000000000000000001"},
  };
  for (const auto& [shown, text] : cases) CHECK(shown == text);
}
