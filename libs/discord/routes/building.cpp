#include "discord/routes/building.h"

#include <algorithm>
#include <cassert>

#include "base/text/characters.h"
#include "base/text/encodings.h"

namespace discord::routes {
namespace {

constexpr std::string_view GAP = "{}";

std::string with_gap_filled(std::string_view pattern, std::string_view value) {
  std::string text(pattern);
  return text.replace(text.find(GAP), GAP.size(), value);
}

// Cuts `rest` at the next separator, and returns what was before it.
std::string_view take_until(char separator, std::string_view& rest) {
  const std::string_view taken = rest.substr(0, rest.find(separator));
  rest.remove_prefix(std::min(taken.size() + 1, rest.size()));
  return taken;
}

// Makes a path with an empty segment or "." fail, since it would name the route above: the API client refuses to send a
// path with "..".
std::string harmless(std::string segment) {
  return segment.empty() || segment == "." ? ".." : segment;
}

}

Piece::Piece(Snowflake id) : values{to_string(id)} {}

Piece::Piece(std::string_view text) : values{text::percent_encode(text)} {}

Path fill_path(const char* pattern, std::initializer_list<Piece> pieces) {
  auto next_values = [&, piece = pieces.begin()]() mutable -> const auto& {
    assert(piece != pieces.end());
    return piece++->values;
  };
  std::string_view query = pattern;
  std::string text;
  for (std::string_view segments = take_until('?', query).substr(1); !segments.empty();) {
    const std::string_view segment = take_until('/', segments);
    text += '/';
    text += segment.contains(GAP) ? harmless(with_gap_filled(segment, next_values().at(0))) : std::string(segment);
  }
  char separator = '?';
  const auto add = [&](std::string_view parameter) { (text += std::exchange(separator, '&')) += parameter; };
  while (!query.empty()) {
    const std::string_view parameter = take_until('&', query);
    if (!parameter.contains(GAP))
      add(parameter);
    else
      for (const std::string& value : next_values()) add(with_gap_filled(parameter, value));
  }
  return {std::move(text)};
}

Piece user_or_me(std::optional<Snowflake> user) {
  return user ? Piece(*user) : Piece(Escaped{"@me"});
}

Body::Body(Value value) : value(std::make_shared<Value>(std::move(value))) {}

Body::Body(http::Form form) : form(std::make_shared<http::Form>(std::move(form))) {}

Body::Body(Rebase rebase)
    : value(std::make_shared<Value>(rebase.body({}))), rebase(std::make_shared<Rebase>(std::move(rebase))) {}

Body body_of(const Path& record, Changes changes) {
  if (!changes.needs_newest()) return changes.fields();
  return Rebase{record.text, [changes = std::move(changes)](const Value& newest) { return changes.on(newest); }};
}

Value without_nulls(const Value& fields) {
  Value given = object({});
  for (const auto& [key, value] : fields.members())
    if (!value.is_null()) given.set(key, value);
  return given;
}

Value null_if_empty(std::string_view text) {
  return text.empty() ? Value() : Value(text);
}

Call make_call(http::Method method, Path path, Body body, std::string_view reason) {
  assert(!body.form || method == Post);
  return {.method = method,
          .path = std::move(path.text),
          .body = std::move(body.value),
          .form = std::move(body.form),
          .reason = std::string(text::trim(reason)),
          .rebase = std::move(body.rebase)};
}

}
