/*
 * Holds any JSON value in one variant and gives access to it. Asking for the wrong kind yields an
 * empty result, but set and push need a null or the fitting kind. An object's members are sorted
 * by key, each key once; the constructor and set keep it so, and the lookup by binary search
 * relies on it.
 */
#include "base/json/value.h"

#include <algorithm>
#include <tuple>

#include "base/json/reader.h"
#include "base/json/writer.h"

namespace json {
namespace {

// Stands for each missing member. Its address tells a missing key from one whose value is null, so
// no copy of it may be returned.
const Value NOTHING;

// If a key comes twice, the later value is kept.
std::vector<Member> sorted(std::vector<Member>& members) {
  std::vector<Member*> order;
  order.reserve(members.size());
  for (Member& member : members) order.push_back(&member);
  // Equal keys are ordered by address, which is their order in `members`, so the later one comes
  // last in its group.
  std::ranges::sort(order, [](const Member* a, const Member* b) { return std::tie(a->key, a) < std::tie(b->key, b); });
  std::vector<Member> made;
  made.reserve(members.size());
  for (size_t i = 0; i < order.size(); ++i) {
    // Takes the last of each group: from a=1, b=2, a=3 remain a=3 and b=2. A moved key isn't
    // compared again, as the loop looks only ahead.
    if (i + 1 == order.size() || order[i]->key != order[i + 1]->key) made.push_back(std::move(*order[i]));
  }
  return made;
}

}

Value::Value() = default;
Value::Value(std::nullptr_t) {}
Value::Value(const char* text) : held_(std::string(text)) {}
Value::Value(std::string_view text) : held_(std::string(text)) {}
Value::Value(std::string text) : held_(std::move(text)) {}

Value::Value(std::vector<Value> items) : held_(std::move(items)) {}

Value::Value(std::vector<Member> members) {
  // Looks for neighbours that don't strictly rise, which finds disorder and duplicates alike.
  // Members already in order skip the sorting.
  if (std::ranges::adjacent_find(members, std::ranges::greater_equal(), &Member::key) != members.end())
    members = sorted(members);
  held_ = std::move(members);
}

Kind Value::kind() const {
  // Indexed by the variant's alternative, so the order must follow that of held_. Three of them
  // are numbers.
  constexpr Kind KINDS[]{Kind::Null,   Kind::Bool, Kind::Number, Kind::Number,
                         Kind::Number, Kind::Text, Kind::List,   Kind::Object};
  return KINDS[held_.index()];
}

// On anything but an object members() is empty, so lookups can be chained through missing keys and
// end in null.
const Value& Value::operator[](std::string_view key) const {
  const auto all = members();
  const auto found = std::ranges::lower_bound(all, key, {}, &Member::key);
  return found != all.end() && found->key == key ? found->value : NOTHING;
}

bool Value::has(std::string_view key) const {
  return &(*this)[key] != &NOTHING;
}

std::string_view Value::text() const {
  const auto* text = std::get_if<std::string>(&held_);
  return text ? *text : std::string_view();
}

bool Value::boolean() const {
  const auto* truth = std::get_if<bool>(&held_);
  return truth && *truth;
}

std::optional<uint64_t> Value::integer() const {
  // Negative numbers and reals are held as other types and give nothing, even a real such as 2.0.
  if (const auto* whole = std::get_if<uint64_t>(&held_)) return *whole;
  return {};
}

std::optional<double> Value::number() const {
  if (const auto* whole = std::get_if<uint64_t>(&held_)) return double(*whole);
  if (const auto* below = std::get_if<int64_t>(&held_)) return double(*below);
  if (const auto* real = std::get_if<double>(&held_)) return *real;
  return {};
}

std::span<const Value> Value::items() const {
  if (const auto* items = std::get_if<std::vector<Value>>(&held_)) return *items;
  return {};
}

std::span<const Member> Value::members() const {
  if (const auto* members = std::get_if<std::vector<Member>>(&held_)) return *members;
  return {};
}

// A null turns into an object first; any other kind makes std::get throw.
void Value::set(std::string key, Value value) {
  if (is_null()) held_ = std::vector<Member>();
  auto& members = std::get<std::vector<Member>>(held_);
  const auto place = std::ranges::lower_bound(members, key, {}, &Member::key);
  if (place != members.end() && place->key == key)
    place->value = std::move(value);
  else
    members.insert(place, {std::move(key), std::move(value)});
}

void Value::push(Value value) {
  if (is_null()) held_ = std::vector<Value>();
  std::get<std::vector<Value>>(held_).push_back(std::move(value));
}

void Value::remove(std::string_view key) {
  if (auto* members = std::get_if<std::vector<Member>>(&held_))
    std::erase_if(*members, [&](const Member& member) { return member.key == key; });
}

// The held types must agree too: the integer 1 and the real 1.0 differ.
bool Value::operator==(const Value& other) const {
  return held_ == other.held_;
}

Value object(std::initializer_list<std::pair<std::string_view, Value>> members) {
  std::vector<Member> made;
  made.reserve(members.size());
  for (const auto& [key, value] : members) made.push_back({std::string(key), value});
  // Becomes a Value through the constructor that sorts, so callers may list the members in any
  // order.
  return made;
}

Value list(std::initializer_list<Value> items) {
  return std::vector<Value>(items);
}

std::string to_text(const Value& value) {
  Writer writer;
  write(writer, value);
  return writer.take();
}

std::string to_pretty_text(const Value& value) {
  Writer writer(Layout::Pretty);
  write(writer, value);
  return writer.take();
}

}
