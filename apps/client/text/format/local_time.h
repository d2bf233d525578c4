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
std::string timestamp_of(int64_t unix_ms);  // the other way, in UTC: "2023-11-14T22:13:20.123+00:00"

std::optional<std::chrono::local_seconds> to_local(int64_t unix_ms);  // none: beyond the calendar
std::optional<int64_t> from_local(std::chrono::local_seconds);        // none: a time that the clocks leap over

// The date that the text shows where it was written, whatever the machine's zone.
std::optional<std::chrono::year_month_day> written_date(std::string_view timestamp);

}
