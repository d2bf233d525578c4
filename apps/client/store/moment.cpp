#include "store/moment.h"

#include <chrono>

namespace store {
namespace {

struct Digits {
  std::string_view text;
  bool good = true;

  int take(size_t count) {
    if (text.size() < count) good = false;
    int number = 0;
    for (size_t i = 0; good && i < count; ++i) {
      const int digit = text[i] - '0';
      if (digit < 0 || digit > 9) good = false;
      number = number * 10 + digit;
    }
    if (good) text.remove_prefix(count);
    return number;
  }
  bool sign(char a, char b = 0) {
    const bool here = !text.empty() && (text[0] == a || (b && text[0] == b));
    if (here) text.remove_prefix(1);
    return here;
  }
  void expect(char a, char b = 0) { good = good && sign(a, b); }
};

int64_t milliseconds(Digits& rest) {
  int64_t value = 0;
  int digits = 0;
  for (; !rest.text.empty() && rest.text[0] >= '0' && rest.text[0] <= '9'; ++digits, rest.text.remove_prefix(1))
    if (digits < 3) value = value * 10 + (rest.text[0] - '0');
  for (; digits < 3; ++digits) value *= 10;
  return value;
}

}

std::optional<int64_t> moment_ms(std::string_view rfc3339) {
  Digits rest{rfc3339};
  const int year = rest.take(4);
  rest.expect('-');
  const int month = rest.take(2);
  rest.expect('-');
  const int day = rest.take(2);
  rest.expect('T', ' ');
  const int hour = rest.take(2);
  rest.expect(':');
  const int minute = rest.take(2);
  rest.expect(':');
  const int second = rest.take(2);
  const int64_t fraction = rest.good && rest.sign('.') ? milliseconds(rest) : 0;

  int offset_minutes = 0;
  if (rest.good && !rest.sign('Z', 'z')) {
    const bool west = rest.text.starts_with('-');
    rest.expect('+', '-');
    const int hours = rest.take(2);
    rest.expect(':');
    offset_minutes = (hours * 60 + rest.take(2)) * (west ? -1 : 1);
  }
  const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(unsigned(month)),
                                         std::chrono::day(unsigned(day))};
  if (!rest.good || !rest.text.empty() || !date.ok() || hour > 23 || minute > 59 || second > 60) return {};
  const int64_t days = std::chrono::sys_days(date).time_since_epoch().count();
  return ((days * 24 + hour) * 60 + minute - offset_minutes) * 60'000 + second * 1000 + fraction;
}

}
