/*
 * Searches the demo's messages and collects those that mention the user. Both functions gather
 * candidates from the message store and pass them through tidy, which puts them in order and
 * limits their number. They read World but don't change it.
 */
#include "demo/search_answers.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "demo/data/history.h"
#include "demo/message_store.h"

namespace demo {
namespace {

using json::list, json::object, json::Value;

// Sorts the messages, newest first, and removes duplicates.
void tidy(std::vector<Value>& messages) {
  constexpr size_t MOST = 25;
  const auto id = [](const Value& message) { return discord::model::id_from(message["id"]); };
  std::ranges::sort(messages, std::ranges::greater(), id);
  // unique removes only neighbors, so it relies on the sorting by id above.
  const auto [twice, end] = std::ranges::unique(messages, {}, id);
  messages.erase(twice, end);
  messages.resize(std::min(messages.size(), MOST));
}

// The values of a parameter in "content=hot%20soup&author_id=1001&author_id=1002".
std::vector<std::string> values_of(std::string_view query, std::string_view name) {
  std::vector<std::string> values;
  // Decoding comes after splitting, so an encoded "&" or "=" stays part of the value. A repeated
  // name gives several values, a missing one none.
  for (const std::string_view part : text::split(query, '&'))
    if (const size_t end = part.find('='); end != part.npos && part.substr(0, end) == name)
      values.push_back(text::percent_decode(part.substr(end + 1)));
  return values;
}

}

Value search_messages(const World& world, std::string_view query) {
  const auto content = values_of(query, "content"), authors = values_of(query, "author_id");
  std::vector<Value> found = find_messages(world, content.empty() ? "" : text::lower(content.front()));
  std::erase_if(found, [&](const Value& message) {
    // Several authors are alternatives: one match is enough, and without authors everyone's
    // messages stay.
    return !authors.empty() && !std::ranges::count(authors, message["author"]["id"].text());
  });
  tidy(found);
  Value groups = list();
  for (Value& message : found) groups.push(list({std::move(message)}));
  // Counted after tidy, so the total is never above 25.
  return object({{"total_results", found.size()}, {"messages", std::move(groups)}});
}

Value build_mentions(const World& world) {
  constexpr Snowflake GENERAL{12};
  std::vector<Value> mentions = find_mentions(world), history = build_channel_history(GENERAL, {});
  // The prepared history doesn't know what happened since the start, so it is updated before it is
  // searched. A message found in both sources is dropped by tidy.
  bring_up_to_date(world, history);
  for (Value& message : history)
    if (mentions_user(message)) mentions.push_back(std::move(message));
  tidy(mentions);
  return mentions;
}

}
