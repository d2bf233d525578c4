#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "ui/widgets/names.h"

namespace ui {

// Date and time in the machine's time zone.
struct WallTime {
  std::chrono::year_month_day date{};
  uint32_t minutes = 0;  // after midnight
  bool operator==(const WallTime&) const = default;

  static WallTime of(std::chrono::local_seconds);

  // If the clocks show this time twice, it is the earlier one. None: the clocks skip it.
  std::optional<int64_t> unix_ms() const;
};

struct DateTimeLook {
  Caption date_label = "Date", time_label = "Time";
  float height = 40;
  float text_size = 15;
  bool has_calendar_icon = true;
  bool has_padded_hours = true;  // "09:15 am" instead of "9:15 AM"
};

// A button with a calendar and a list of the quarter hours share the region's width. Both are marked as required.
void date_time_fields(Ui&, Id, WallTime&, const DateTimeLook& = {});

}
