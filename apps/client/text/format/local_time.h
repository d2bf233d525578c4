#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The machine's time zone. Instants are Unix milliseconds.
namespace format {

int64_t now_ms();
std::optional<int64_t> unix_ms_of(std::string_view timestamp);  // RFC 3339, as the service writes it
std::string timestamp_of(int64_t unix_ms);                      // in UTC: "2023-11-14T22:13:20.123+00:00"

std::optional<std::chrono::local_seconds> to_local(int64_t unix_ms);  // none: beyond the calendar
std::optional<int64_t> from_local(std::chrono::local_seconds);        // none: skipped by a change of the clocks

// The date as written in the timestamp, whatever the machine's time zone.
std::optional<std::chrono::year_month_day> written_date(std::string_view timestamp);

}
