#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "text/format/local_time.h"

// Lengths of time as texts, most of them relative to now.
namespace format {

std::string relative_time(int64_t seconds_from_now);  // "in 3 hours", "a few seconds ago"

std::string age(uint64_t seconds);                              // "just now", "5 mins ago", "1 year ago"
std::string time_ago(int64_t unix_ms, int64_t now = now_ms());  // "just now", "5m ago", "30d+ ago"
std::string short_relative_time(uint64_t elapsed_ms);           // "just now", "5m", "3d"

struct RelativeTimePair {
  std::string brief, full;  // "5m ago", "5 minutes ago"
};
RelativeTimePair relative_time_pair(int64_t seconds);

std::string call_duration(uint64_t seconds);                                // "a few seconds", "12 minutes"
std::string duration(int64_t seconds);                                      // "1 week", "90 seconds" as "2 minutes"
std::string media_duration(double seconds);                                 // "3:07", "1:02:03"
std::string time_left(std::string_view timestamp, int64_t now = now_ms());  // "23:59:59", "6:23:59:59"; "∞" for none

// How long somebody had not played: "Returning after 3 months".
std::string returning_after(std::string_view last_played, std::string_view timestamp);

}
