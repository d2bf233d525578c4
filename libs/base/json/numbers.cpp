#include <charconv>
#include <cmath>
#include <cstring>

#include "base/json/reader.h"
#include "base/json/scan.h"
#include "base/json/wording.h"

// How the reader reads numbers.
namespace json {
namespace {

// A text that std::from_chars reports as out of range is either far too large or almost 0.
bool is_huge(std::string_view number) {
  const size_t exponent_at = std::min(number.find_first_of("eE"), number.size());
  const size_t point = std::min(number.find('.'), exponent_at);
  const size_t first = number.find_first_of("123456789");
  if (first >= exponent_at) return false;
  const int64_t magnitude = int64_t(point) - int64_t(first);
  int64_t exponent = 0;
  if (exponent_at < number.size()) {
    std::string_view digits = number.substr(exponent_at + 1);
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const auto end = digits.data() + digits.size();
    if (std::from_chars(digits.data(), end, exponent).ec != std::errc()) return !digits.starts_with('-');
  }
  return exponent > -magnitude;
}

}

bool Reader::scan_number(bool& whole) {
  const bool negative = *at_ == '-';
  if (negative) ++at_;
  const auto digits = [&] {
    if (at_ == end_) return stop("EOF while parsing a value");
    if (!is_digit(*at_)) return stop("invalid number");
    while (at_ != end_ && is_digit(*at_)) ++at_;
    return true;
  };
  const char* const first = at_;
  if (!digits()) return false;
  if (*first == '0' && at_ - first > 1) return stop("invalid number", first + 2);
  whole = !(negative && *first == '0');

  if (at_ != end_ && *at_ == '.') {
    whole = false;
    ++at_;
    if (!digits()) return false;
  }
  if (at_ != end_ && (*at_ == 'e' || *at_ == 'E')) {
    whole = false;
    ++at_;
    if (at_ != end_ && (*at_ == '+' || *at_ == '-')) ++at_;
    return digits();
  }
  return true;
}

bool Reader::number(Number& number) {
  if (tree_) {
    const auto& held = tree_->held_;
    if (const auto* whole = std::get_if<uint64_t>(&held))
      number = *whole;
    else if (const auto* below = std::get_if<int64_t>(&held))
      number = *below;
    else
      number = std::get<double>(held);
    return true;
  }
  skip_space();
  const char* const start = at_;
  bool is_whole = true;
  if (!scan_number(is_whole)) return false;
  const auto convert = [&](auto value) {
    const bool fits = std::from_chars(start, at_, value).ec == std::errc();
    if (fits) number = value;
    return fits;
  };
  if (is_whole && (*start == '-' ? convert(int64_t{}) : convert(uint64_t{}))) return true;
  if (convert(double{})) return true;
  if (is_huge({start, at_})) return stop("number out of range", at_);
  number = *start == '-' ? -0.0 : 0.0;
  return true;
}

bool Reader::expect_number(Number& found, std::string_view expected) {
  if (next() == Kind::Number) return number(found);
  if (lenient_ && next() == Kind::Text) {
    Reader ahead = *this;
    std::string_view digits;
    Reader inner(ahead.text(digits) ? digits : "");
    if (inner.next() == Kind::Number && inner.number(found) && inner.finish()) return text(digits);
  }
  return wrong_type(expected);
}

bool Reader::wrong_number(const Number& number, std::string_view expected) {
  const char* const what = std::holds_alternative<double>(number) ? "invalid type: " : "invalid value: ";
  return fail(what + describe(number) + ", expected " + std::string(expected));
}

bool Reader::digits(uint64_t& number) {
  constexpr ptrdiff_t MOST = 19;  // one more might not fit
  if (end_ - at_ < MOST + 8 || *at_ != '"') return few_digits(number);
  const char *const first = at_ + 1, *at = first;
  uint64_t value = 0;
  for (uint32_t eight = 0; at - first <= 8 && eight_digits(at, eight); at += 8) value = value * 100'000'000 + eight;
  while (is_digit(*at) && at - first < MOST) value = 10 * value + uint64_t(*at++ - '0');
  if (*at != '"' || at == first) return few_digits(number);
  at_ = at + 1;
  number = value;
  return true;
}

// For an id that the quick steps can't read: near the end of the text, after white space, in a Value, or too long.
bool Reader::few_digits(uint64_t& number) {
  Reader ahead = *this;
  std::string_view found;
  if (next() != Kind::Text || !ahead.text(found)) return false;
  const char* const end = found.data() + found.size();
  uint64_t value = 0;
  if (std::from_chars(found.data(), end, value) != std::from_chars_result{end, std::errc()}) return false;
  number = value;
  return text(found);
}

bool Reader::short_whole(uint64_t& value) {
  const char* at = at_;
  uint64_t number = 0;
  while (at != end_ && is_digit(*at) && at - at_ < 18) number = 10 * number + uint64_t(*at++ - '0');
  const bool plain =
      at != at_ && at != end_ && (*at == ',' || *at == '}' || *at == ']') && (*at_ != '0' || at - at_ == 1);
  if (!plain) return false;
  at_ = at;
  value = number;
  return true;
}

bool Reader::whole(uint64_t& value, uint64_t most) {
  if (uint64_t number = 0; short_whole(number)) {
    value = number;
    return number <= most || wrong_number(number, type_name('u', most));
  }
  Number found;
  if (!expect_number(found, type_name('u', most))) return false;
  const auto* const whole = std::get_if<uint64_t>(&found);
  if (!whole || *whole > most) return wrong_number(found, type_name('u', most));
  value = *whole;
  return true;
}

bool Reader::whole(int64_t& value, int64_t least, int64_t most) {
  if (uint64_t number = 0; short_whole(number)) {
    value = int64_t(number);
    return value <= most || wrong_number(number, type_name('i', most));
  }
  Number found;
  if (!expect_number(found, type_name('i', most))) return false;
  const auto* const whole = std::get_if<uint64_t>(&found);
  const auto* const below = std::get_if<int64_t>(&found);
  if (!(whole && *whole <= uint64_t(most)) && !(below && *below >= least))
    return wrong_number(found, type_name('i', most));
  value = whole ? int64_t(*whole) : *below;
  return true;
}

bool Reader::real(double& value, std::string_view expected) {
  Number found;
  if (!expect_number(found, expected)) return false;
  value = std::visit([](auto number) { return double(number); }, found);
  return true;
}

}
