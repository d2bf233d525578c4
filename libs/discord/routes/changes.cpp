#include "discord/routes/changes.h"

#include <algorithm>
#include <span>
#include <string>
#include <vector>

#include "base/merged.h"
#include "discord/model/lenient.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

// Fields that are sets of bits, and fields that are objects in which each member is a setting.
constexpr std::string_view BIT_SETS[] = {"flags", "permissions", "system_channel_flags"};
constexpr std::string_view RECORDS[] = {"trigger_metadata"};

bool is_one_of(std::span<const std::string_view> names, std::string_view name) {
  return std::ranges::count(names, name) > 0;
}

// A list of plain values is a set. A list of records, such as what an AutoMod rule does, is a single choice.
bool is_set(const Value& value) {
  const auto is_plain = [](const Value& item) { return item.kind() != json::Kind::Object; };
  return value.kind() == json::Kind::List && std::ranges::all_of(value.items(), is_plain);
}

bool is_sent_whole(std::string_view name, const Value& value) {
  return is_set(value) || is_one_of(BIT_SETS, name) || is_one_of(RECORDS, name);
}

Value merged_list(const Value& before, const Value& after, const Value& now) {
  const auto items = [](const Value& list) { return std::vector<Value>(list.items().begin(), list.items().end()); };
  return base::merged_list(items(before), items(after), items(now));
}

Value merged_bits(const Value& before, const Value& after, const Value& now) {
  const auto bits = [](const Value& value) { return taken<uint64_t>(value).value_or(0); };
  const uint64_t merged = base::merged_bits(bits(before), bits(after), bits(now));
  return after.kind() == json::Kind::Text ? Value(std::to_string(merged)) : Value(merged);
}

Value merged(std::string_view name, const Value& before, const Value& after, const Value& now) {
  if (now.is_null() || !is_sent_whole(name, after)) return after;
  if (is_set(after)) return merged_list(before, after, now);
  if (is_one_of(BIT_SETS, name)) return merged_bits(before, after, now);
  Value record = now;
  for (const auto& [key, value] : after.members())
    if (before[key] != value) record.set(key, merged(key, before[key], value, now[key]));
  return record;
}

}

void Changes::replace(std::string_view field, Value value) {
  if (has(field)) fields_.set(std::string(field), std::move(value));
}

bool Changes::needs_newest() const {
  return !before_.is_null() && std::ranges::any_of(fields_.members(), [](const json::Member& field) {
    return is_sent_whole(field.key, field.value);
  });
}

Value Changes::on(const Value& newest) const {
  Value body = object({});
  for (const auto& [key, value] : fields_.members()) body.set(key, merged(key, before_[key], value, newest[key]));
  return body;
}

Changes changed_fields(const Value& before, const Value& after) {
  Changes changes;
  changes.before_ = before;
  changes.fields_ = object({});
  for (const auto& [key, value] : after.members())
    if (!before.has(key) || before[key] != value) changes.fields_.set(key, value);
  return changes;
}

Changes one_field(std::string_view name, Value value) {
  return fields_together(object({{name, std::move(value)}}));
}

Changes given_fields(std::initializer_list<std::pair<std::string_view, Value>> fields) {
  return fields_together(without_nulls(object(fields)));
}

Changes fields_together(Value fields) {
  Changes changes;
  changes.fields_ = std::move(fields);
  return changes;
}

}
