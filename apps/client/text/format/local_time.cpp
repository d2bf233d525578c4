/*
 * Converts between timestamps, Unix milliseconds and local clock readings. A Scanner takes a
 * timestamp apart from left to right and remembers the first failure, so parse reads straight
 * through and checks once at the end. Conversions to and from local time ask the system for the
 * zone's offset at a given instant, after follow_zone has picked up a change of zone.
 */
#include "text/format/local_time.h"

#include <atomic>
#include <charconv>
#include <ctime>

namespace format {
namespace {

using namespace std::chrono;

struct Timestamp {
  // The clock reading as it stands in the text; subtracting the offset gives UTC.
  local_seconds written;
  milliseconds fraction;
  seconds offset;  // of the timestamp's zone from UTC
};

// Takes the parts of a timestamp off its front.
class Scanner {
 public:
  explicit Scanner(std::string_view text) : rest_(text) {}

  // Takes exactly that many digits. from_chars would accept a minus sign and stop early at a
  // letter, so both are checked. On a failure it still moves on, but never past the end.
  int number(size_t digits) {
    int value = 0;
    const auto part = rest_.substr(0, digits);
    const auto read = std::from_chars(part.data(), part.data() + part.size(), value);
    if (part.size() < digits || part.starts_with('-') || read.ptr != part.data() + digits) failed_ = true;
    rest_.remove_prefix(part.size());
    return value;
  }
  char one_of(std::string_view allowed) {
    if (rest_.empty() || !allowed.contains(rest_.front())) {
      failed_ = true;
      return 0;
    }
    const char c = rest_.front();
    rest_.remove_prefix(1);
    return c;
  }
  bool next_is(char c) const { return rest_.starts_with(c); }
  bool next_is_digit() const { return !rest_.empty() && '0' <= rest_.front() && rest_.front() <= '9'; }
  // True only if the whole text was used up, so anything after the offset makes a timestamp
  // invalid.
  bool done() const { return !failed_ && rest_.empty(); }
  bool failed() const { return failed_; }

 private:
  std::string_view rest_;
  bool failed_ = false;
};

milliseconds read_fraction(Scanner& in) {
  if (!in.next_is('.')) return {};
  in.one_of(".");
  int value = in.number(1) * 100;
  // Digits after the third are read but weigh nothing, since place has become 0: ".1239" is 100 +
  // 20 + 3 = 123 ms. A point without a digit fails in the line above.
  for (int place = 10; in.next_is_digit(); place /= 10) value += in.number(1) * place;
  return milliseconds(value);
}

seconds read_offset(Scanner& in) {
  const char sign = in.one_of("Zz+-");
  if (sign == 'Z' || sign == 'z' || in.failed()) return {};
  const hours h(in.number(2));
  in.one_of(":");
  const minutes m(in.number(2));
  // The sign covers the minutes too: "-05:30" is minus 330 minutes.
  return sign == '-' ? -(h + m) : h + m;
}

std::optional<Timestamp> parse(std::string_view text) {
  // Each statement takes the next part off the text, so their order is the format itself and must
  // not change.
  Scanner in(text);
  const year y(in.number(4));
  in.one_of("-");
  const month m(unsigned(in.number(2)));
  in.one_of("-");
  const day d(unsigned(in.number(2)));
  in.one_of("Tt ");
  const hours hour(in.number(2));
  in.one_of(":");
  const minutes minute(in.number(2));
  in.one_of(":");
  const seconds second(in.number(2));
  const milliseconds fraction = read_fraction(in);
  const seconds offset = read_offset(in);

  // Building the date checks nothing; ok() below refuses a date such as February 30.
  const year_month_day date = y / m / d;
  // A leap second is written as 60.
  if (!in.done() || !date.ok() || hour > 23h || minute > 59min || second > 60s || abs(offset) >= 24h) return {};
  // A second of 60 simply carries over, so 23:59:60 becomes midnight of the next day.
  return Timestamp{local_days(date) + hour + minute + second, fraction, offset};
}

// Checks once a second whether the time zone has changed, since the user may travel. Checking costs more than
// converting a time.
void follow_zone() {
  // Starts at a value the clock doesn't give, so the first call looks. exchange lets one thread do
  // so for each new second. localtime_r need not notice a changed zone by itself.
  static std::atomic<seconds::rep> looked_at = -1;
  const auto now = floor<seconds>(steady_clock::now().time_since_epoch()).count();
  if (looked_at.exchange(now) != now) tzset();
}

// How far the local clock is ahead of UTC at that instant.
std::optional<seconds> offset_at(int64_t unix_seconds) {
  const time_t time = unix_seconds;
  tm local;
  follow_zone();
  if (!localtime_r(&time, &local)) return {};
  return seconds(local.tm_gmtoff);
}

}

int64_t now_ms() {
  return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

std::optional<int64_t> unix_ms_of(std::string_view timestamp) {
  const auto parsed = parse(timestamp);
  if (!parsed) return {};
  // 00:13:20 at +02:00 is 22:13:20 UTC on the day before.
  return duration_cast<milliseconds>((parsed->written - parsed->offset).time_since_epoch() + parsed->fraction).count();
}

std::string timestamp_of(int64_t unix_ms) {
  const sys_time<milliseconds> moment{milliseconds(unix_ms)};
  // floor also works before 1970, where truncation would pick the wrong day: -1 ms is 23:59:59.999
  // on December 31, 1969.
  const sys_days day = floor<days>(moment);
  const year_month_day date(day);
  const hh_mm_ss time(moment - day);
  std::string text =
      fmt::format("{:04}-{:02}-{:02}T{:02}:{:02}:{:02}", int(date.year()), unsigned(date.month()), unsigned(date.day()),
                  time.hours().count(), time.minutes().count(), time.seconds().count());
  if (const auto rest = time.subseconds().count()) text += fmt::format(".{:03}", rest);
  return text + "+00:00";
}

std::optional<local_seconds> to_local(int64_t unix_ms) {
  // The limits lie at least a day inside the calendar, so that adding the zone's offset can't
  // leave it.
  constexpr local_seconds FIRST = local_days(year::min() / January / 2), LAST = local_days(year::max() / December / 30);
  const local_seconds utc(floor<seconds>(milliseconds(unix_ms)));
  if (utc < FIRST || utc > LAST) return {};
  const auto offset = offset_at(utc.time_since_epoch().count());
  return offset ? std::optional(utc + *offset) : std::nullopt;
}

std::optional<int64_t> from_local(local_seconds local) {
  const int64_t as_utc = local.time_since_epoch().count();
  // When the clocks change, two offsets may fit. The larger one gives the earlier instant.
  std::optional<int64_t> earliest;
  // The offsets a day before and a day after cover both sides of a change of the clocks. Each is
  // kept only if the instant it leads to really has that offset. When clocks jump from 02:00 to
  // 03:00, neither fits 02:30 and the result is empty.
  for (const int64_t nearby : {as_utc - 86'400, as_utc + 86'400}) {
    const auto offset = offset_at(nearby);
    if (!offset || offset_at(as_utc - offset->count()) != offset) continue;
    const int64_t instant = (as_utc - offset->count()) * 1000;
    if (!earliest || instant < *earliest) earliest = instant;
  }
  return earliest;
}

std::optional<year_month_day> written_date(std::string_view timestamp) {
  const auto parsed = parse(timestamp);
  // Leaves the offset out on purpose: the date is the one its writer saw.
  return parsed ? std::optional(year_month_day(floor<days>(parsed->written))) : std::nullopt;
}

}
