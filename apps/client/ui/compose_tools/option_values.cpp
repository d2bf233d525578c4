#include "ui/compose_tools/option_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "app/messages/outgoing_mentions.h"
#include "base/text/characters.h"
#include "base/text/search_text.h"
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

// Finds the users with that nickname, display name or username: first among the people of the channel, then among all
// others, in a server only by username. "@ben" is the user whose username is exactly that, as in a message.
std::vector<Snowflake> users_called(const store::Store& store, Snowflake channel, std::string_view typed) {
  const std::string_view bare = bare_user(typed);
  const text::SearchText name(bare);
  if (name.empty()) return {};
  const auto is_handle = [&](const User& user) { return typed.starts_with('@') && app::user_handle(user) == bare; };
  const auto is_called = [&](std::string_view other) { return text::SearchText(other).letters() == name.letters(); };
  std::vector<Snowflake> found;
  for (const auto& [user, nickname] : app::mention_users(store, channel)) {
    if (is_handle(*user)) return {user->id};
    if (is_called(nickname) || is_called(display_name(*user)) || is_called(user->username)) found.push_back(user->id);
  }
  if (!found.empty()) return found;
  const bool in_guild = store::guild_of(store, channel).has_value();
  for (const auto& [id, user] : store->users) {
    if (is_handle(user)) return {id};
    if (is_called(user.username) || (!in_guild && is_called(display_name(user)))) found.push_back(id);
  }
  return found;
}

Result<Value> user_value(const store::Store& store, Snowflake channel, std::string_view text) {
  const std::string_view who = bare_user(text);
  if (!who.empty() && who.find_first_not_of("0123456789") == who.npos) return who;
  const std::vector<Snowflake> found = users_called(store, channel, text);
  if (found.size() == 1) return found[0];
  if (!found.empty()) return refusal("Several people are called {name}. Type @ and the username.", {"name", who});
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
