/*
 * Builds text jobs from sections and hashes them for use as cache keys. Sections refer to ranges
 * of bytes in the job's one text, so text and sections must grow together. Family names are shared
 * through one table, which lets comparisons of equal names stop at the pointer.
 */
#include "drawcore/text/text_job.h"

#include <bit>
#include <cmath>
#include <map>
#include <mutex>

#include "drawcore/text/job_hash.h"

namespace drawcore::text {

// Equal names get the same shared string. The lock covers lookup and insertion, so two threads
// can't add one name twice. Names stay in the table until the program ends.
FontFamily FontFamily::named(std::string_view name) {
  static std::mutex mutex;
  static std::map<std::string, std::shared_ptr<const std::string>, std::less<>> names;
  const std::lock_guard lock(mutex);
  auto known = names.find(name);
  if (known == names.end()) known = names.emplace(std::string(name), std::make_shared<const std::string>(name)).first;
  return {Name, known->second};
}

std::strong_ordering FontFamily::operator<=>(const FontFamily& other) const {
  // Different kinds decide the order by themselves. With one kind and one name pointer the result
  // is equal. Otherwise the characters are compared, with a null name taken as an empty one.
  if (kind != other.kind || name == other.name) return kind <=> other.kind;
  const std::string_view own = name ? std::string_view(*name) : std::string_view();
  return own <=> (other.name ? std::string_view(*other.name) : std::string_view());
}

TextJob TextJob::single(std::string text, const FontSpec& font, Colour colour, float max_width) {
  TextJob job{.text = std::move(text), .max_width = max_width};
  // The size is read from job.text, as the parameter has been moved from.
  job.sections.push_back({.end = job.text.size(), .format = {.font = font, .colour = colour}});
  return job;
}

void TextJob::append(std::string_view more, float leading, const SectionFormat& format) {
  const size_t begin = text.size();
  text += more;
  sections.push_back({leading, begin, text.size(), format});
}

namespace {

class Hash {
 public:
  // Multiplies to 128 bits and folds the upper half into the lower, so that high bits of the input
  // count too. The last xor keeps a zero product from leaving the state at zero.
  void add(uint64_t part) {
    const auto product = static_cast<unsigned __int128>(value_ ^ part) * 0x9E3779B97F4A7C15u;
    value_ = uint64_t(product) ^ uint64_t(product >> 64) ^ 0xA0761D6478BD642Fu;
  }
  void add(float a, float b) { add(uint64_t(bits(a)) << 32 | bits(b)); }
  void add(Colour a, Colour b) { add(uint64_t(std::bit_cast<uint32_t>(a)) << 32 | std::bit_cast<uint32_t>(b)); }
  // The length goes first, as the last word is padded with zeros: without it, "a" and "a" with a
  // zero byte after it would be the same. Ten bytes add the length, one word of eight bytes and
  // one of two.
  void add(std::string_view text) {
    add(text.size());
    for (; text.size() >= 8; text.remove_prefix(8)) add(word(text.data(), 8));
    add(word(text.data(), text.size()));
  }
  uint64_t value() const { return value_; }

 private:
  // 0 and -0 count as equal, and so do all NaNs.
  static uint32_t bits(float x) { return x == 0 ? 0 : std::isnan(x) ? 1 : std::bit_cast<uint32_t>(x); }
  static uint64_t word(const char* text, size_t length) {
    uint64_t word = 0;
    __builtin_memcpy(&word, text, length);
    return word;
  }
  uint64_t value_ = 0xE7037ED1A0B428DB;
};

void add_format(Hash& hash, const SectionFormat& format) {
  const FontFamily& family = format.font.family;
  hash.add(format.font.size, format.letter_spacing);
  if (family.name) hash.add(*family.name);
  hash.add(format.line_height.value_or(0), format.underline.width);
  hash.add(format.colour, format.background);
  hash.add(format.underline.colour, format.strike.colour);
  hash.add(uint64_t(family.kind) | uint64_t(format.line_height.has_value()) << 8 | uint64_t(format.italics) << 16 |
           uint64_t(format.align) << 24);
  // Rare settings are added if they are set. The second number tells them apart: a strike width of
  // 2 adds (2, 0), an ascent of 2 adds (2, 3).
  if (format.strike.width != 0) hash.add(format.strike.width, 0);
  if (format.ascent != 0) hash.add(format.ascent, 3);
  if (format.object != 0 || format.room != 0) {
    hash.add(format.room, 2);
    hash.add(uint64_t(format.object) << 1 | uint64_t(format.stays_whole));
  }
}

}

// LayoutCache compares nothing but this hash. A new field that changes the layout must be added
// here or in add_format, or jobs that differ in it would share a galley.
uint64_t hash(std::string_view text, const TextJob& job) {
  Hash hash;
  hash.add(text);
  for (const TextSection& section : job.sections) {
    hash.add(section.begin);
    hash.add(section.end);
    if (section.leading != 0) hash.add(section.leading, 1);
    add_format(hash, section.format);
  }
  hash.add(job.max_width, job.first_row_min_height);
  hash.add(job.max_rows);
  // Each setting has bits of its own. Bit 8 tells a missing overflow character from one with the
  // value 0.
  hash.add(uint64_t(job.break_anywhere) | uint64_t(job.break_on_newline) << 1 | uint64_t(job.justify) << 2 |
           uint64_t(job.round) << 3 | uint64_t(job.align) << 4 | uint64_t(job.overflow.has_value()) << 8 |
           uint64_t(job.own_direction) << 9 | uint64_t(job.fills_rows) << 10 |
           uint64_t(job.overflow.value_or(0)) << 16);
  return hash.value();
}

uint64_t hash(const TextJob& job) {
  return hash(job.text, job);
}

}
