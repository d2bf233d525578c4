/*
 * Replaces times between backticks with Discord's timestamp markup before a message is sent.
 * with_timestamps scans the text and hands what is between two backticks to next_instant, which
 * parses it with time_of_day and turns the local time into a real moment with instant_of. The
 * current time is read once and passed down, so all times in a message are judged against the same
 * moment.
 */
#include "plindor/plugins/send_timestamps.h"

#include <ctime>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "discord/model/outgoing_message.h"
#include "plindor/plugins/catalogue.h"

namespace plindor::plugins {
namespace {

using namespace std::chrono;

constexpr SettingDef SETTINGS[] = {
    {"replaceMessageContents", "Replace timestamps in message contents",
     "Write a time between backticks, like `18:30` or `6:30 PM`, and it becomes a timestamp for today (or tomorrow if "
     "the time has passed).",
     SettingDef::Bool{true}},
};

// Returns the minutes since midnight; "24:00" is a whole day.
std::optional<minutes> time_of_day(std::string_view written) {
  // Without any character other than a digit this is npos, which the next check rejects before
  // written[colon] is read.
  const size_t colon = written.find_first_not_of("0123456789");
  if ((colon != 1 && colon != 2) || written[colon] != ':') return std::nullopt;
  const size_t end = std::min(written.find_first_not_of("0123456789", colon + 1), written.size());
  // Exactly two digits must follow the colon: "6:30" has colon 1 and end 4, while "6:3" ends at 3.
  // So stoi sees only one or two digits and can't throw.
  if (end != colon + 3) return std::nullopt;
  const int hour = std::stoi(std::string(written.substr(0, colon)));
  const int minute = std::stoi(std::string(written.substr(colon + 1, 2)));
  if (minute >= 60) return std::nullopt;

  // Skips at most one space, so "6:30 PM" and "6:30pm" both leave "pm".
  const std::string half = text::lower(written.substr(end + written.substr(end).starts_with(' ')));
  if (half.empty() && (hour < 24 || (hour == 24 && minute == 0))) return hours(hour) + minutes(minute);
  // The remainder turns hour 12 into 0: "12:05 am" is 5 minutes after midnight, "12:05 pm" is 725.
  if ((half == "am" || half == "pm") && hour >= 1 && hour <= 12)
    return hours(hour % 12 + (half == "pm" ? 12 : 0)) + minutes(minute);
  return std::nullopt;
}

seconds zone_offset(sys_seconds instant) {
  const time_t unix_seconds = instant.time_since_epoch().count();
  tm shown{};
  localtime_r(&unix_seconds, &shown);
  return seconds(shown.tm_gmtoff);
}

// The moment when the user's clock shows this time. At the end of summer time there may be two, of which this returns
// the earlier one. None: the clock skips this time at the beginning of summer time.
std::optional<sys_seconds> instant_of(local_seconds shown) {
  const sys_seconds as_utc{shown.time_since_epoch()};
  // The offsets a day before and after cover both sides of a clock change, and a candidate counts
  // only if its offset really applies at that moment. If clocks go from +1 to +2 hours at 02:00,
  // then 02:30 gives 01:30 UTC, where +2 already applies, and 00:30 UTC, where +1 still does, so
  // there is none.
  for (const seconds offset : {zone_offset(as_utc - days(1)), zone_offset(as_utc + days(1))})
    if (zone_offset(as_utc - offset) == offset) return as_utc - offset;
  return std::nullopt;
}

std::optional<sys_seconds> next_instant(std::string_view written, system_clock::time_point now) {
  const auto time = time_of_day(written);
  if (!time) return std::nullopt;
  // The day on the user's clock, not in UTC: at 23:30 UTC with an offset of +2 hours it is already
  // the next one.
  const local_days today{floor<days>(now.time_since_epoch() + zone_offset(floor<seconds>(now)))};
  const auto instant = instant_of(today + *time);
  return instant && *instant < now ? instant_of(today + days(1) + *time) : instant;
}

bool convert_times(const PluginContext& context, OutgoingMessage& message) {
  if (context.settings.is_on("replaceMessageContents"))
    message.content = with_timestamps(message.content, system_clock::now());
  return true;
}

}

std::string with_timestamps(std::string_view text, system_clock::time_point now) {
  std::string result;
  for (size_t open, close; (open = text.find('`')) != text.npos && (close = text.find('`', open + 1)) != text.npos;) {
    if (const auto instant = next_instant(text.substr(open + 1, close - open - 1), now)) {
      result += fmt::format("{}<t:{}:t>", text.substr(0, open), instant->time_since_epoch().count());
      text.remove_prefix(close + 1);
    } else {
      // Only the text before the second backtick is consumed, so that backtick is the first one
      // found in the next round.
      result += text.substr(0, close);  // the second backtick may open a time
      text.remove_prefix(close);
    }
  }
  return result.append(text);
}

constinit const Plugin SEND_TIMESTAMPS{
    .info = {"SendTimestamps", "Turns a time like 18:30 in your message into a live Discord timestamp."},
    .settings = SETTINGS,
    .before_send = convert_times,
};

}
