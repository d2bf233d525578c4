#pragma once

#include <chrono>
#include <cstdint>
#include <string>
#include <string_view>

namespace text {

// How much of a date is written.
enum class DateLength : uint8_t {
  DayAndMonth,          // 07/03
  TwoDigitYear,         // 07/03/24
  Numbers,              // 07/03/2024
  Short,                // 7 Mar 2024
  Long,                 // 7 March 2024
  Full,                 // Thursday, 7 March 2024
  ShortWithWeekday,     // Thu 7 Mar
  LongWithoutYear,      // 7 March
  ShortMonthAndYear,    // Mar 2024
  MonthAndYear,         // March 2024
  Weekday,              // Thursday
  WeekdayOverCalendar,  // Th
  // In messages and profiles, where English has the month first
  MessageNumbers,  // 03/07/2024
  MessageLong,     // March 7, 2024
  MessageFull,     // Thursday, March 7, 2024
  Profile,         // Mar 7, 2024, but 7 Mar 2024 in Britain
};

// The only place that writes dates for people: each language has its own names, and one order for all lengths.
std::string date(std::string_view locale, DateLength, std::chrono::local_days);

}
