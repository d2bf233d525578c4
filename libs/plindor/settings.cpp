/*
 * Looks up plug-in settings, falling back from the stored value to the default of the schema. The
 * other readers build on get and convert what it returns, so a missing key or an unexpected type
 * gives a usable answer instead of an exception.
 */
#include "plindor/settings.h"

#include <algorithm>

#include "base/text/strings.h"
#include "plindor/decimal.h"

namespace plindor {

SettingValue SettingDef::default_value() const {
  if (const auto* truth = std::get_if<Bool>(&kind)) return truth->usual;
  if (const auto* number = std::get_if<Number>(&kind)) return number->usual;
  // Needs at least one option, as front() of an empty span is undefined.
  if (const auto* select = std::get_if<Select>(&kind)) return std::string(select->options.front().value);
  return std::string();
}

SettingValue PluginSettings::get(std::string_view key) const {
  if (const auto stored = values.find(key); stored != values.end()) return stored->second;
  const auto row = std::ranges::find(schema, key, &SettingDef::key);
  return row == schema.end() ? SettingValue(false) : row->default_value();
}

std::string PluginSettings::get_text(std::string_view key) const {
  SettingValue value = get(key);
  if (const auto* truth = std::get_if<bool>(&value)) return *truth ? "true" : "false";
  if (const auto* number = std::get_if<double>(&value)) return decimal_text(*number);
  // Only the string is left after the two checks above, so this can't throw.
  return std::get<std::string>(std::move(value));
}

bool PluginSettings::is_on(std::string_view key) const {
  // Compares type and value, so a stored text "true" doesn't count as on.
  return get(key) == SettingValue(true);
}

bool PluginSettings::lists_id(std::string_view key, Snowflake id) const {
  std::string list = get_text(key);
  // Turns commas into spaces, so that one split handles both separators.
  std::ranges::replace(list, ',', ' ');
  return std::ranges::count(text::words(list), to_string(id)) > 0;
}

void PluginSettings::set(std::string_view key, SettingValue value) {
  values.insert_or_assign(std::string(key), std::move(value));
}

}
