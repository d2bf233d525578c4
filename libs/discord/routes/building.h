#pragma once

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/json/reader.h"
#include "base/json/value.h"
#include "discord/api/form.h"
#include "discord/routes/changes.h"
#include "discord/routes/route.h"

// The tools for writing routes. Only the .cpp files of this folder include them.
namespace discord::routes {

using http::Method::Get, http::Method::Post, http::Method::Put, http::Method::Delete;
inline constexpr PatchMethod Patch;  // takes only Changes or a Rebase, no plain body
using json::list, json::object, json::Value;

// Inserted into a path as it is.
struct Escaped {
  std::string text;
};

// Fills a "{}" of a path. Texts are percent-encoded.
struct Piece {
  Piece(Snowflake);
  Piece(std::string_view);
  Piece(const std::string& text) : Piece(std::string_view(text)) {}
  Piece(Escaped piece) : values{std::move(piece.text)} {}
  Piece(std::same_as<bool> auto truth) : values{truth ? "true" : "false"} {}
  Piece(json::Integer auto number) : values{std::to_string(number)} {}
  template <class T> Piece(const std::vector<T>& pieces) {
    for (const T& piece : pieces) values.push_back(Piece(piece).values.front());
  }
  template <class T> Piece(const std::optional<T>& piece) {
    if (piece) *this = Piece(*piece);
  }

  std::vector<std::string> values;
};

struct Path {
  std::string text;
};

// path("/guilds/{}/bans?limit=1000&after={}", guild, after). In the query an empty optional leaves its parameter out,
// and a vector repeats it.
Path fill_path(const char* pattern, std::initializer_list<Piece>);
Path path(const char* pattern, const auto&... pieces) {
  return fill_path(pattern, {pieces...});
}

Piece user_or_me(std::optional<Snowflake> user);  // none: "@me"

// JSON, a multipart form, or {} for no body at all.
struct Body {
  Body() = default;
  Body(Value value);
  Body(http::Form form);
  Body(Rebase rebase);

  std::shared_ptr<const Value> value;
  std::shared_ptr<const http::Form> form;
  std::shared_ptr<const Rebase> rebase;
};

Value without_nulls(const Value& fields);    // leaves out fields whose optional is empty
Value null_if_empty(std::string_view text);  // null clears a text

// For requests that the service refuses in an archived thread: it is opened first.
template <class T> Route<T> in_open_thread(Snowflake channel, Route<T> route) {
  route.open_thread = channel;
  return route;
}

Call make_call(http::Method, Path, Body, std::string_view reason);

template <class Answer> Route<Answer>::Route(http::Method method, Path path) : Route(method, std::move(path), {}) {}

Body body_of(const Path&, Changes);

template <class Answer>
Route<Answer>::Route(PatchMethod, Path path, Changes changes, std::string_view reason)
    : Route(http::Method::Patch, path, body_of(path, std::move(changes)), reason) {}

template <class Answer>
Route<Answer>::Route(PatchMethod, Path path, Rebase rebase)
    : Route(http::Method::Patch, std::move(path), Body(std::move(rebase))) {}

template <class Answer>
Route<Answer>::Route(http::Method method, Path path, Body body, std::string_view reason)
    : Call(make_call(method, std::move(path), std::move(body), reason)) {
  if constexpr (!std::is_void_v<Answer>) {
    read_answer = [](const Value& answer) -> Result<std::shared_ptr<void>> {
      json::Reader reader = json::lenient(answer);
      auto record = std::make_shared<Answer>();
      if (!read(reader, *record)) return std::unexpected(base::Error{reader.error()});
      return record;
    };
  }
}

}
