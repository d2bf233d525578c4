/*
 * Unpacks the texts of a language and turns one of them into what is shown. LanguagePack::unpack
 * inflates the bytes into one string and notes where each text ends, and text() cuts a view out of
 * it by number. form_for then picks the form that fits a count, and fill_gaps puts the values in.
 * The views from text() and form_for point into the text they were cut from, so the pack must
 * outlive them.
 */
#include "text/language_pack.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <limits>
#include <ranges>

#include <zlib.h>

#include "base/text/directions.h"
#include "base/text/strings.h"
#include "text/plural_rules.h"

namespace i18n {
namespace {

constexpr char HAS_FORMS = '\x01';
constexpr char FORM = '\x1F';
constexpr char FORM_TEXT = '\x1E';

std::optional<std::string> inflate_all(std::string_view packed) {
  z_stream stream{};
  // zlib's field isn't const, but inflate doesn't write to its input.
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(packed.data()));
  stream.avail_in = uInt(packed.size());
  if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return {};

  std::string all;
  std::array<char, 32 * 1024> piece;
  int status = Z_OK;
  // Input that stops too early ends the loop with Z_BUF_ERROR instead of Z_STREAM_END. Then
  // nothing is returned, not even the part that was inflated.
  while (status == Z_OK) {
    stream.next_out = reinterpret_cast<Bytef*>(piece.data());
    stream.avail_out = piece.size();
    status = inflate(&stream, Z_NO_FLUSH);
    all.append(piece.data(), piece.size() - stream.avail_out);
  }
  inflateEnd(&stream);
  if (status != Z_STREAM_END) return {};
  all.shrink_to_fit();
  return all;
}

std::optional<std::string_view> find_form(std::string_view text, std::string_view category) {
  // Starting at the first FORM skips the marker and the name of the counted gap. A form without
  // FORM_TEXT is passed over.
  for (size_t at = text.find(FORM); at != text.npos;) {
    const size_t next = text.find(FORM, at + 1);
    const std::string_view form = text.substr(at + 1, next == text.npos ? next : next - at - 1);
    const size_t split = form.find(FORM_TEXT);
    if (split != form.npos && form.substr(0, split) == category) return form.substr(split + 1);
    at = next;
  }
  return {};
}

// "1.234.567", as many languages write it; "1.5" and "0.125" aren't such numbers.
bool has_dots_between_thousands(std::string_view shown) {
  if (shown.starts_with('0')) return false;
  const auto groups = text::split(shown, '.');
  return groups.size() > 1 &&
         std::ranges::all_of(groups | std::views::drop(1), [](std::string_view group) { return group.size() == 3; });
}

// None: not a count, such as 2.5, -3 or a word.
std::optional<uint64_t> read_count(std::string_view shown) {
  std::string digits = text::without_number_separators(shown);  // such as "1,234"
  if (has_dots_between_thousands(digits)) std::erase(digits, '.');
  const char* begin = digits.data() + (digits.starts_with('+') ? 1 : 0);
  const char* end = digits.data() + digits.size();
  // from_chars takes no "+", so one is skipped above. This line refuses a second sign, as in
  // "+-1", and negative numbers, which the reading as a double would accept.
  if (begin == end || *begin == '+' || *begin == '-') return {};

  uint64_t count = 0;
  // Whole numbers are read as integers first, because a double can't hold every one above 2^53.
  // The double is for texts such as "1.0" or numbers that are too large.
  if (const auto read = std::from_chars(begin, end, count); read.ec == std::errc{} && read.ptr == end) return count;
  double number = 0;
  if (const auto read = std::from_chars(begin, end, number); read.ec != std::errc{} || read.ptr != end) return {};
  // from_chars also reads "inf" and "nan" as numbers.
  if (!std::isfinite(number) || number != std::floor(number)) return {};
  // Converting a double of 2^64 or more to uint64_t is undefined, so such counts become the
  // largest one.
  return number >= 0x1p64 ? std::numeric_limits<uint64_t>::max() : uint64_t(number);
}

const Gap* find_gap(std::initializer_list<Gap> values, std::string_view name) {
  const auto gap = std::ranges::find(values, name, &Gap::name);
  return gap == values.end() ? nullptr : gap;
}

}

std::optional<LanguagePack> LanguagePack::unpack(std::string_view packed, size_t texts) {
  auto all = inflate_all(packed);
  if (!all || size_t(std::ranges::count(*all, '\0')) != texts) return {};

  LanguagePack pack;
  pack.texts_ = std::move(*all);
  // Positions stay right when the pack is moved; pointers into a short string wouldn't.
  pack.ends_.reserve(texts);
  for (size_t at = 0; at < pack.texts_.size(); ++at)
    if (pack.texts_[at] == '\0') pack.ends_.push_back(uint32_t(at));
  return pack;
}

std::string_view LanguagePack::text(size_t number) const {
  if (number >= ends_.size()) return {};
  // A text begins behind the NUL of the one before. In "eins\0\0drei\0" the ends are 4, 5 and 10:
  // text 1 goes from 5 to 5 and is empty, text 2 from 6 to 10.
  const size_t begin = number ? ends_[number - 1] + 1 : 0;
  return std::string_view(texts_).substr(begin, ends_[number] - begin);
}

std::optional<std::string_view> form_for(std::string_view text, std::string_view language,
                                         std::initializer_list<Gap> values) {
  if (!text.starts_with(HAS_FORMS)) return text;
  const std::string_view selector = text.substr(1, text.find(FORM) - 1);
  const Gap* selecting = find_gap(values, selector);
  if (const auto count = selecting ? read_count(selecting->value.text) : std::nullopt) {
    // An exact form goes before the category: in English, 0 has the category "other", but "=0"
    // wins if it is there.
    if (const auto exact = find_form(text, "=" + std::to_string(*count))) return exact;
    if (const auto form = find_form(text, plural_category(language, *count))) return form;
  }
  return find_form(text, "other");
}

std::string fill_gaps(std::string_view text, std::initializer_list<Gap> values) {
  std::string filled;
  while (true) {
    const size_t open = text.find('{');
    filled += text.substr(0, open);
    if (open == text.npos) return filled;
    text.remove_prefix(open + 1);

    const size_t close = text.find('}');
    // Values aren't searched for gaps themselves, so a name that contains "{n}" is shown as it is.
    const Gap* gap = close == text.npos ? nullptr : find_gap(values, text.substr(0, close));
    if (gap) {
      const std::string_view value = gap->value.text;
      if (text::runs_from_right(value))
        filled += text::isolated(value);
      else
        filled += value;
      text.remove_prefix(close + 1);
    } else {
      filled += '{';
    }
  }
}

}
