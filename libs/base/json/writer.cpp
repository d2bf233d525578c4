/*
 * Builds JSON text piece by piece. Each value, key and opening bracket first passes through
 * separate(), which uses comes_ to decide on a comma and a new line. comes_ tells whether a
 * bracket has just opened, something came before, or a key waits for its value. The write
 * functions below turn C++ values and whole Value trees into these calls.
 */
#include "base/json/writer.h"

#include <charconv>
#include <cmath>

#include "base/json/scan.h"

namespace json {
namespace {

// The view points into `room`, which must outlive it.
template <class Number> std::string_view digits(char (&room)[32], Number number) {
  return {room, std::to_chars(room, std::end(room), number).ptr};
}

}

void Writer::null() {
  raw("null");
}

void Writer::text(std::string_view text) {
  separate();
  quote(text);
}

void Writer::key(std::string_view key) {
  separate();
  quote(key);
  text_ += layout_ == Layout::Pretty ? ": " : ":";
  // Keeps separate() from putting a comma or a new line between the key and its value.
  comes_ = Comes::Value;
}

void Writer::begin_object() {
  begin('{');
}

void Writer::end_object() {
  end('}');
}

void Writer::begin_list() {
  begin('[');
}

void Writer::end_list() {
  end(']');
}

void Writer::raw(std::string_view json) {
  separate();
  text_ += json;
}

std::string Writer::take() {
  // The writer can be used again afterwards, provided that all brackets were closed, since depth_
  // isn't reset.
  comes_ = Comes::First;
  return std::exchange(text_, {});
}

void Writer::begin(char bracket) {
  // Comes before the depth grows, so that the bracket is indented like its neighbours and not like
  // its contents.
  separate();
  text_ += bracket;
  comes_ = Comes::First;
  ++depth_;
}

void Writer::end(char bracket) {
  --depth_;
  // After First nothing was written inside, so an empty object stays "{}" in the pretty layout
  // too.
  if (comes_ == Comes::Later) new_line();
  text_ += bracket;
  comes_ = Comes::Later;
}

void Writer::separate() {
  if (comes_ == Comes::Later) text_ += ',';
  // At depth 0 there is no new line, so the text doesn't begin with one.
  if (comes_ != Comes::Value && depth_) new_line();
  comes_ = Comes::Later;
}

void Writer::new_line() {
  if (layout_ == Layout::Pretty) text_.append(1, '\n').append(2 * depth_, ' ');
}

void Writer::quote(std::string_view text) {
  text_ += '"';
  const char *at = text.data(), *const end = at + text.size();
  for (bool ascii = true;;) {
    const char* const plain = at;
    at = plain_end(at, end, ascii);
    // Appends the stretch up to the next special character in one go.
    text_.append(plain, at);
    if (at == end) break;
    constexpr std::string_view SPECIAL = "\"\\\b\t\n\f\r", LETTERS = "\"\\btnfr", HEX = "0123456789abcdef";
    if (const size_t place = SPECIAL.find(*at); place != SPECIAL.npos)
      (text_ += '\\') += LETTERS[place];
    else
      ((text_ += "\\u00") += HEX[*at >> 4]) += HEX[*at & 15];
    ++at;
  }
  text_ += '"';
}

void write_whole(Writer& writer, int64_t number) {
  char room[32];
  writer.raw(digits(room, number));
}

void write_whole(Writer& writer, uint64_t number) {
  char room[32];
  writer.raw(digits(room, number));
}

void write(Writer& writer, double number) {
  // JSON has no way to write infinity or NaN.
  if (!std::isfinite(number)) return writer.null();
  char room[32];
  std::string text(digits(room, number));
  if (text.find_first_of(".e") == text.npos) text += ".0";  // otherwise it would be read as an integer
  writer.raw(text);
}

void write(Writer& writer, const std::string& text) {
  writer.text(text);
}

void write_value(Writer& writer, const Value& value) {
  const auto write_held = [&]<class Held>(const Held& held) {
    if constexpr (std::same_as<Held, std::monostate>) {
      writer.null();
    } else if constexpr (std::same_as<Held, std::vector<Member>>) {
      writer.begin_object();
      for (const Member& member : held) {
        writer.key(member.key);
        write_value(writer, member.value);
      }
      writer.end_object();
    } else {
      // Whatever is neither null nor an object goes to the `write` overload for its type.
      write(writer, held);
    }
  };
  std::visit(write_held, value.held_);
}

}
