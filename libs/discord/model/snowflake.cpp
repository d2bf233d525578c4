#include "discord/model/snowflake.h"

#include <charconv>

#include "base/json/reader.h"
#include "base/json/value.h"
#include "base/json/writer.h"

namespace discord::model {
namespace {

constexpr size_t MOST_DIGITS = 20;

const char* fault_of(std::string_view text) {
  if (text.empty()) return "cannot parse integer from empty string";
  if (text.starts_with('+')) text.remove_prefix(1);
  if (text.empty() || text.find_first_not_of("0123456789") != text.npos) return "invalid digit found in string";
  return "number too large to fit in target type";
}

}

std::string to_string(Snowflake id) {
  return std::to_string(id.value);
}

std::optional<Snowflake> id_from(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  Snowflake id;
  const auto end = text.data() + text.size();
  const auto [stopped, error] = std::from_chars(text.data(), end, id.value);
  if (error != std::errc() || stopped != end) return {};
  return id;
}

std::optional<Snowflake> id_from(json::Reader& reader) {
  json::Reader ahead = reader;  // a value that is no id must not spoil the payload around it
  reader.skip();
  if (ahead.next() == json::Kind::Text) {
    std::string_view text;
    return ahead.text(text) ? id_from(text) : std::nullopt;
  }
  uint64_t number = 0;
  if (!ahead.whole(number, UINT64_MAX)) return {};
  return Snowflake{number};
}

std::optional<Snowflake> id_in(const json::Value& value) {
  if (const auto number = value.integer()) return Snowflake{*number};
  return id_from(value.text());
}

json::Value to_json(Snowflake id) {
  return to_string(id);
}

bool read(json::Reader& reader, Snowflake& id) {
  if (reader.digits(id.value)) return true;  // nearly always
  const json::Kind kind = reader.next();
  if (kind == json::Kind::Text) {
    std::string_view text;
    if (!reader.text(text)) return false;
    const auto read = id_from(text);
    if (!read) return reader.fail(fault_of(text));
    id = *read;
    return true;
  }
  if (kind != json::Kind::Number) return reader.wrong_type("a snowflake id");
  json::Reader ahead = reader;
  if (ahead.whole(id.value, UINT64_MAX)) {
    reader = std::move(ahead);
    return true;
  }
  // A negative number means the 64 bits that it is made of.
  int64_t below = 0;
  ahead = reader;
  if (!ahead.whole(below, INT64_MIN, INT64_MAX)) return reader.wrong_type("a snowflake id");
  reader = std::move(ahead);
  id.value = uint64_t(below);
  return true;
}

void write(json::Writer& writer, const Snowflake& id) {
  char text[MOST_DIGITS + 2] = {'"'};
  char* const end = std::to_chars(text + 1, text + 1 + MOST_DIGITS, id.value).ptr;
  *end = '"';
  writer.raw({text, end + 1});
}

}
