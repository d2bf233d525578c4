#include "ui/compose_tools/option_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "text/i18n.h"

namespace ui::compose_tools {
namespace {

using namespace discord::model;
using json::Value;

std::unexpected<base::Error> refusal(const char* english, i18n::Gap gap) {
  return std::unexpected(base::Error{i18n::translate_format(english, {gap})});
}

template <class Number> std::optional<Number> number_from(std::string_view text) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  Number number{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return number;
}

// "<@!12>", "@12" and "@ana" without their marks.
std::string_view bare_user(std::string_view text) {
  while (text.starts_with("<@")) text.remove_prefix(2);
  while (text.starts_with('!')) text.remove_prefix(1);
  while (text.ends_with('>')) text.remove_suffix(1);
  while (text.starts_with('@')) text.remove_prefix(1);
  return text;
}

// Finds a user by name. The people of the channel come first; outside servers everybody else follows. A username is
// unique. Any other name counts only if just one person has it, so that nobody can be mistaken for another by taking
// their name.
std::optional<Snowflake> user_called(const store::Store& store, Snowflake channel, std::string_view typed) {
  const std::string name = text::lower(typed);
  std::vector<Snowflake> namesakes;
  for (const auto& [user, nickname] : app::mention_users(store, channel)) {
    if (text::lower(user->username) == name) return user->id;
    if (text::lower(nickname) == name || text::lower(display_name(*user)) == name) namesakes.push_back(user->id);
  }
  if (!namesakes.empty()) return namesakes.size() == 1 ? std::optional(namesakes[0]) : std::nullopt;
  const bool in_guild = store::guild_of(store, channel).has_value();
  for (const auto& [id, user] : store->users) {
    if (text::lower(user.username) == name) return id;
    if (!in_guild && text::lower(display_name(user)) == name) namesakes.push_back(id);
  }
  return namesakes.size() == 1 ? std::optional(namesakes[0]) : std::nullopt;
}

Result<Value> user_value(const store::Store& store, Snowflake channel, std::string_view text) {
  const std::string_view who = bare_user(text);
  if (!who.empty() && who.find_first_not_of("0123456789") == who.npos) return who;
  if (const auto user = user_called(store, channel, who); user && !who.empty()) return *user;
  return refusal("Couldn't find a user called {id}.", {"id", who.empty() ? text : who});
}

Result<Value> converted(const store::Store& store, Snowflake channel, const CommandOption& option,
                        std::string_view text) {
  switch (option.type) {
  case option_type::INTEGER:
    if (const auto number = number_from<int64_t>(text)) return *number;
    return refusal("{name} needs a whole number.", {"name", option.name});
  case option_type::NUMBER:
    if (const auto number = number_from<double>(text); number && std::isfinite(*number)) return *number;
    return refusal("{name} needs a number.", {"name", option.name});
  case option_type::BOOLEAN:
    return text == "true";
  case option_type::USER:
  case option_type::MENTIONABLE:
    return user_value(store, channel, text);
  default: {
    const auto choice = std::ranges::find(option.choices, text, choice_text);
    return choice == option.choices.end() ? Value(text) : choice->value;
  }
  }
}

}

Result<std::optional<Value>> option_value(const store::Store& store, Snowflake channel, const CommandOption& option,
                                          std::string_view typed) {
  const std::string_view text = text::trim(typed);
  if (text.empty() && !option.required) return std::optional<Value>();
  // A check box that was never touched counts as "no".
  if (text.empty() && option.type != option_type::BOOLEAN)
    return refusal("Fill in {name} first.", {"name", option.name});
  const Result<Value> value = converted(store, channel, option, text);
  if (!value) return std::unexpected(value.error());
  return std::optional<Value>(std::in_place, *value);
}

}
