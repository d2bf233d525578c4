#include "demo/search_answers.h"

#include <algorithm>

#include "backend/events/messages.h"
#include "base/json/reader.h"
#include "base/text/characters.h"
#include "demo/data/history.h"
#include "demo/message_store.h"

namespace demo {
namespace {

namespace events = backend::events;
using discord::model::Message;
using json::Value;

constexpr size_t MOST_RESULTS = 25;

// Newest first, each once.
std::vector<Message> read_results(const std::vector<Value>& found, auto&& wanted) {
  std::vector<Message> messages;
  for (const Value& message : found) {
    if (auto record = message.as<Message>(); record && wanted(*record)) messages.push_back(std::move(*record));
  }
  std::ranges::sort(messages, std::ranges::greater(), &Message::id);
  const auto [twice, end] = std::ranges::unique(messages, {}, &Message::id);
  messages.erase(twice, end);
  messages.resize(std::min(messages.size(), MOST_RESULTS));
  return messages;
}

}

void search_messages(const WorldRef& world, backend::commands::SearchMessages&& search) {
  const auto& authors = search.filter.author_id;
  const auto by_author = [&](const Message& message) {
    return authors.empty() || std::ranges::find(authors, message.author.id) != authors.end();
  };
  events::FoundMessages found;
  found.messages = read_results(find_messages(*world, text::lower(search.filter.content)), by_author);
  found.total = found.messages.size();
  world->events.send(events::SearchResults{std::move(search.key), std::move(found)});
}

Value build_mentions(const World& world) {
  constexpr Snowflake GENERAL{12};
  std::vector<Value> mentions = find_mentions(world), history = build_channel_history(GENERAL, {});
  bring_up_to_date(world, history);
  for (Value& message : history)
    if (mentions_user(message)) mentions.push_back(std::move(message));
  const auto id = [](const Value& message) { return discord::model::id_from(message["id"]); };
  std::ranges::sort(mentions, std::ranges::greater(), id);
  const auto [twice, end] = std::ranges::unique(mentions, {}, id);
  mentions.erase(twice, end);
  mentions.resize(std::min(mentions.size(), MOST_RESULTS));
  return mentions;
}

}
