#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/text/dates.h"
#include "discord/model/snowflake.h"
#include "text/format/local_time.h"

// Points in time as texts: in the machine's zone, the user's language and with the user's clock of 12 or 24 hours.
// A `timestamp` is the service's text; if it can't be read, the result is empty.
namespace format {

using text::DateLength;

std::string time_of_day(std::string_view timestamp);             // "3:07 PM", "15:07"
std::string clock_time(uint32_t minutes_after_midnight);         // "3:07 PM", of a timetable
std::string padded_clock_time(uint32_t minutes_after_midnight);  // "03:07 pm", "15:07"
std::string message_time(std::string_view timestamp,
                         int64_t now = now_ms());  // "3:07 PM", "Yesterday at …", "07/03/2024, …"
std::string timestamp_label(std::string_view timestamp,
                            int64_t now = now_ms());              // "Today at …", "Yesterday at …", "07/03/2024 …"
std::string log_time(int64_t unix_ms, int64_t now = now_ms());    // also "Last Tuesday at …"; older: only the date
std::string event_time(int64_t unix_ms, int64_t now = now_ms());  // "Tomorrow at …", "Tue 7 Mar at …"
std::string muted_until(std::string_view timestamp, int64_t now = now_ms());

// A time in a message, written <t:seconds:style>.
std::string timestamp_tag(int64_t seconds, char32_t style, int64_t now = now_ms());
std::string full_time(int64_t seconds);  // "Thursday, 7 March 2024 15:07"

std::string date(int64_t unix_ms, DateLength = DateLength::Short);  // "7 Mar 2024"
std::string day_label(int64_t unix_ms, int64_t now = now_ms());     // "Today", "Yesterday", "07/03/2024"

std::optional<std::chrono::year_month_day> local_date_of(std::string_view timestamp);
std::optional<discord::model::Snowflake> date_to_snowflake(std::chrono::year_month_day);  // the first id of that day

// A suggested time for sending a message later.
struct SchedulePreset {
  std::string label;
  int64_t unix_ms = 0;
};
std::vector<SchedulePreset> schedule_presets(int64_t now = now_ms());
std::string schedule_time(int64_t unix_ms);  // "7 March at 3:07 pm"

}
