#include "base/json/reader.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cmath>
#include <cstring>
#include <set>

#include "base/json/scan.h"
#include "base/json/wording.h"
#include "base/log.h"
#include "base/text/shorten.h"
#include "base/text/utf8.h"

namespace json {
namespace {

constexpr int DEEPEST = 127;

// A lenient reader takes at most that many bytes of a text. The service allows messages of 4000 letters.
constexpr size_t LONGEST_SERVED = 32 << 10;

}

void Reader::be_lenient() {
  constexpr size_t ALWAYS = 16 << 20, FOR_TREE = 64 << 20, MOST = 192 << 20, TIMES = 4;
  lenient_ = true;
  room_ = std::min(room_, tree_ ? FOR_TREE : std::min(ALWAYS + TIMES * size_t(end_ - at_), MOST));
}

bool Reader::fail(std::string text) {
  if (error_) return false;
  if (tree_) {
    error_ = std::move(text);
    return false;
  }
  return stop(text, at_);
}

bool Reader::stop(std::string_view why, const char* where) {
  if (error_) return false;
  error_ = why;
  error_at_ = where;
  at_ = end_;  // later reads find nothing
  return false;
}

// Lines are counted only here: a lenient reader may recover from thousands of errors in one long text.
std::string Reader::error() const {
  if (!error_ || tree_) return error_.value_or("");
  const std::string_view before(begin_, error_at_);
  const auto line = 1 + std::ranges::count(before, '\n');
  const auto column = before.size() - (before.rfind('\n') + 1);
  return *error_ + " at line " + std::to_string(line) + " column " + std::to_string(column);
}

bool Reader::recover(const Mark& start, std::string_view owner, std::string_view part) {
  if (!lenient_) return false;
  at_ = start.at;
  tree_ = start.tree;
  depth_ = start.depth;
  error_.reset();
  if (null()) return true;  // null counts as left out
  skip();
  if (failed()) return false;
  // Once for each field, and without the error's text, which quotes the value.
  thread_local std::set<std::string> told;
  if (told.insert(std::string(owner) + std::string(part)).second)
    log::warn("base::json", "{}: left out {}, which can't be read", owner, part);
  return true;
}

size_t Reader::length() const {
  return tree_ ? tree_->items().size() : 0;
}

bool Reader::finish() {
  if (tree_ || error_) return !error_;
  skip_space();
  return at_ == end_ || stop("trailing characters");
}

void Reader::skip_space() {
  at_ = after_space(at_, end_);
}

Kind Reader::come_to_value() {
  if (at_ != end_ && *at_ == '{') return Kind::Object;
  if (at_ != end_ && *at_ == '[') return Kind::List;
  skip_space();
  return next();
}

Kind Reader::next() const {
  if (tree_) return tree_->kind();
  const char* const at = after_space(at_, end_);
  if (at == end_) return Kind::Null;
  switch (*at) {
  case '"':
    return Kind::Text;
  case '{':
    return Kind::Object;
  case '[':
    return Kind::List;
  case 't':
  case 'f':
    return Kind::Bool;
  default:
    return *at == '-' || is_digit(*at) ? Kind::Number : Kind::Null;
  }
}

std::string Reader::found() {
  const Kind kind = next();
  if (kind == Kind::List) return "sequence";
  if (kind == Kind::Object) return "map";
  if (kind == Kind::Bool) {
    bool value = false;
    return truth(value) ? describe(value) : "";
  }
  if (kind == Kind::Number) {
    Number value;
    return number(value) ? describe(value) : "";
  }
  if (kind == Kind::Text) {
    std::string_view value;
    return text(value) ? describe(value) : "";
  }
  if (!null()) stop(at_ == end_ ? "EOF while parsing a value" : "expected value");
  return "null";
}

bool Reader::wrong_type(std::string_view expected) {
  const std::string what = found();
  return fail("invalid type: " + what + ", expected " + std::string(expected));
}

bool Reader::literal(std::string_view word) {
  if (std::string_view(at_, end_).starts_with(word)) {
    at_ += word.size();
    return true;
  }
  for (const char letter : word) {
    if (at_ == end_) return stop("EOF while parsing a value");
    if (*at_ != letter) return stop("expected ident");
    ++at_;
  }
  return true;
}

bool Reader::take_null() {
  if (tree_) return tree_->is_null();
  skip_space();
  return at_ != end_ && *at_ == 'n' && literal("null");
}

bool Reader::truth(bool& truth) {
  if (next() != Kind::Bool) return wrong_type("a boolean");
  if (tree_) {
    truth = tree_->boolean();
    return true;
  }
  skip_space();
  truth = *at_ == 't';
  return literal(truth ? "true" : "false");
}

bool Reader::text(std::string_view& text) {
  if (at_ != end_ && *at_ == '"') {  // the usual case in a few steps
    bool ascii = true;
    const char *const start = at_ + 1, *const end = plain_end(start, end_, ascii);
    if (end != end_ && *end == '"') {
      text = {start, end};
      at_ = end + 1;
      return (ascii || valid(text, start)) && take_text(text);
    }
  }
  if (next() != Kind::Text) return wrong_type("a string");
  if (tree_) {
    text = tree_->text();
  } else {
    skip_space();
    if (!quoted(text, unescaped_)) return false;
  }
  return take_text(text);
}

// Always true. Short texts are taken even if there is no room left, since a record needs its id.
bool Reader::take_text(std::string_view& text) {
  constexpr size_t SHORT = 32;
  const size_t most = std::max(room_, SHORT);
  text = text::first_bytes(text, lenient_ ? std::min(LONGEST_SERVED, most) : most);
  room_ -= std::min(room_, text.size());
  return true;
}

// From the opening quote on.
bool Reader::quoted(std::string_view& text, std::string& unescaped) {
  bool ascii = true;
  const char *const start = at_ + 1, *const end = plain_end(start, end_, ascii);
  if (end == end_ || *end != '"') return quoted_with_escapes(text, unescaped);
  text = {start, end};
  at_ = end + 1;
  return ascii || valid(text, start);
}

bool Reader::quoted_with_escapes(std::string_view& text, std::string& unescaped) {
  const char* const start = ++at_;
  bool ascii = true;
  at_ = plain_end(at_, end_, ascii);
  unescaped.assign(start, at_);
  while (at_ != end_ && *at_ == '\\') {
    if (!escape(unescaped)) return false;
    const char* const plain = at_;
    at_ = plain_end(at_, end_, ascii);
    unescaped.append(plain, at_);
  }
  text = unescaped;
  return closing_quote() && (ascii || valid(text, start));
}

bool Reader::valid(std::string_view text, const char* start) {
  const size_t bad = text::first_bad_utf8(text);
  return bad == text.size() || stop("invalid unicode code point", start + bad + 1);
}

bool Reader::closing_quote() {
  if (at_ == end_) return stop("EOF while parsing a string");
  if (*at_ != '"') return stop("control character (\\u0000-\\u001F) found while parsing a string");
  ++at_;
  return true;
}

// From the backslash on.
bool Reader::escape(std::string& text) {
  if (++at_ == end_) return stop("EOF while parsing a string");
  constexpr std::string_view LETTERS = "\"\\/bfnrt", MEANINGS = "\"\\/\b\f\n\r\t";
  if (const size_t place = LETTERS.find(*at_); place != LETTERS.npos) {
    text += MEANINGS[place];
    ++at_;
    return true;
  }
  char32_t character = 0, low = 0;
  if (!hex_unit(character)) return false;
  constexpr const char* LONE = "lone leading surrogate in hex escape";
  if (character >= 0xDC00 && character < 0xE000) return stop(LONE, at_);
  if (character >= 0xD800 && character < 0xDC00) {
    if (end_ - at_ < 2 || at_[0] != '\\' || at_[1] != 'u') return stop("unexpected end of hex escape");
    ++at_;
    if (!hex_unit(low)) return false;
    if (low < 0xDC00 || low >= 0xE000) return stop(LONE, at_);
    character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
  }
  text::append_utf8(text, character);
  return true;
}

// From the u on.
bool Reader::hex_unit(char32_t& unit) {
  if (*at_ != 'u') return stop("invalid escape");
  if (end_ - at_ < 5) return stop("EOF while parsing a string", end_);
  uint32_t number = 0;
  const char* const digits = ++at_;
  at_ += 4;
  if (std::from_chars(digits, at_, number, 16).ptr != at_) return stop("invalid escape", at_);
  unit = number;
  return true;
}

// Whether another entry comes in the list or object that ends with `closing`.
bool Reader::another(char closing, bool first) {
  const bool list = closing == ']';
  skip_space();
  if (at_ == end_) return stop(list ? "EOF while parsing a list" : "EOF while parsing an object");
  if (*at_ == closing) {
    ++at_;
    return false;
  }
  if (first) return true;
  if (*at_ != ',') return stop(list ? "expected `,` or `]`" : "expected `,` or `}`");
  ++at_;
  skip_space();
  if (at_ == end_) return stop("EOF while parsing a value");
  return *at_ != closing || stop("trailing comma");
}

bool Reader::key(std::string_view& key, std::string& unescaped) {
  if (*at_ != '"') return stop("key must be a string");
  return quoted(key, unescaped) && colon();
}

bool Reader::colon() {
  skip_space();
  if (at_ == end_) return stop("EOF while parsing an object");
  if (*at_ != ':') return stop("expected `:`");
  ++at_;
  skip_space();
  return true;
}

bool Reader::skip_quoted() {
  bool ascii = true;
  at_ = plain_end(at_ + 1, end_, ascii);
  while (at_ != end_ && *at_ == '\\') {
    if (++at_ == end_) break;
    if (*at_ == 'u') {
      if (char32_t unit; !hex_unit(unit)) return false;
    } else if (!std::strchr("\"\\/bfnrt", *at_) || !*at_) {
      return stop("invalid escape");
    } else {
      ++at_;
    }
    at_ = plain_end(at_, end_, ascii);
  }
  return closing_quote();
}

bool Reader::skip_scalar() {
  if (at_ == end_) return stop("EOF while parsing a value");
  bool whole = true;
  switch (*at_) {
  case '"':
    return skip_quoted();
  case 'n':
    return literal("null");
  case 't':
    return literal("true");
  case 'f':
    return literal("false");
  default:
    return *at_ == '-' || is_digit(*at_) ? scan_number(whole) : stop("expected value");
  }
}

std::string_view Reader::raw() {
  assert(!tree_);
  skip_space();
  const char* const start = at_;
  skip();
  return error_ ? std::string_view() : std::string_view(start, at_);
}

// Skips values of any depth: instead of calling itself, it keeps a list of the brackets that must still come.
void Reader::skip() {
  if (tree_) return;
  skip_space();
  if (at_ == end_ || (*at_ != '{' && *at_ != '[')) return void(skip_scalar());
  std::string closing;
  do {
    skip_space();
    const bool opens = at_ != end_ && (*at_ == '{' || *at_ == '[');
    if (opens)
      closing += *at_++ == '{' ? '}' : ']';
    else if (!skip_scalar())
      return;

    for (bool first = opens; !closing.empty() && !another(closing.back(), first); first = false) {
      if (error_) return;
      closing.pop_back();
    }
    if (closing.ends_with('}')) {
      if (*at_ != '"') {
        stop("key must be a string");
        return;
      }
      if (!skip_quoted() || !colon()) return;
    }
  } while (!closing.empty());
}

Value Reader::value() {
  if (tree_) return *tree_;
  switch (next()) {
  case Kind::Bool: {
    bool value = false;
    truth(value);
    return value;
  }
  case Kind::Number: {
    Number value;
    number(value);
    return std::visit([](auto held) { return Value(held); }, value);
  }
  case Kind::Text: {  // never shortened, since settings come as one long text
    std::string_view value;
    skip_space();
    quoted(value, unescaped_);
    return value;
  }
  case Kind::List: {
    Value list = json::list();
    auto& items = std::get<std::vector<Value>>(list.held_);
    for (Items item(*this, kept_whole(sizeof(Value))); item.next();) items.push_back(value());
    return list;
  }
  case Kind::Object: {
    std::vector<Member> members;
    for (Members member(*this); member.next();) {
      if (!take_room(sizeof(Member) + member.key.size())) continue;
      std::string key(member.key);
      members.push_back({std::move(key), value()});
    }
    return Value(std::move(members));
  }
  default:
    if (!null()) found();
    return {};
  }
}

bool Reader::enter(std::string_view key) {
  if (next() != Kind::Object) return false;
  for (Members member(*this); member.next();) {
    if (member.key == key) return true;
  }
  return false;
}

bool Reader::deeper() {
  return ++depth_ <= DEEPEST || stop("recursion limit exceeded");
}

bool Reader::begin() {
  if (tree_) return true;
  if (!deeper()) return false;
  ++at_;
  return true;
}

Members::Members(Reader& reader) : reader_(reader), tree_(reader.tree_) {
  done_ = !(reader.come_to_value() == Kind::Object ? reader.begin() : reader.wrong_type("a map"));
}

bool Members::next() {
  if (done_) return false;
  if (tree_) {
    const auto members = tree_->members();
    done_ = reader_.failed() || place_ == members.size();
    reader_.tree_ = done_ ? tree_ : &members[place_].value;
    if (!done_) key = members[place_++].key;
    return !done_;
  }
  const bool first = !value_at_;
  if (reader_.at_ == value_at_) reader_.skip();
  done_ = !reader_.another('}', first) || !reader_.key(key, unescaped_);
  value_at_ = reader_.at_;
  if (done_) --reader_.depth_;
  return !done_;
}

Items::Items(Reader& reader, Limits limits, std::string_view expected)
    : reader_(reader), tree_(reader.tree_), limits_(limits) {
  if (reader.come_to_value() == Kind::List)
    done_ = !reader.begin();
  else  // some servers send null for an empty list
    done_ = (reader.lenient_ && reader.null()) || !reader.wrong_type(expected);
}

bool Items::next() {
  while (another()) {
    const bool is_full = reader_.lenient_ && count_ == limits_.most_served;
    if (is_full || !reader_.take_room(limits_.bytes_each)) continue;
    ++count_;
    return true;
  }
  return false;
}

bool Items::another() {
  if (done_) return false;
  if (tree_) {
    const auto items = tree_->items();
    done_ = reader_.failed() || place_ == items.size();
    reader_.tree_ = done_ ? tree_ : &items[place_++];
    return !done_;
  }
  const bool first = !value_at_;
  if (reader_.at_ == value_at_) reader_.skip();
  done_ = !reader_.another(']', first);
  value_at_ = reader_.at_;
  if (done_) --reader_.depth_;
  return !done_;
}

bool read(Reader& reader, bool& truth) {
  return reader.truth(truth);
}

bool read(Reader& reader, Value& value) {
  value = reader.value();
  return !reader.failed();
}

std::optional<uint64_t> number_key(Reader& reader, std::string_view key) {
  uint64_t number = 0;
  const char* const end = key.data() + key.size();
  if (std::from_chars(key.data(), end, number) == std::from_chars_result{end, std::errc()}) return number;
  reader.fail("invalid value: expected key to be a number in quotes");
  return {};
}

}
