/*
 * Holds what differs from the prepared history: current messages by id, the ids of deleted ones,
 * and pins by channel. The history is built anew for each request, so pages must pass through
 * bring_up_to_date to show edits and deletions. Pins are copies as well and get the same treatment
 * when they are read.
 */
#include "demo/message_store.h"

#include <algorithm>

#include "base/text/characters.h"
#include "demo/data/history.h"

namespace demo {
namespace {

// The page comes newest first, so it is reversed before the cut: 9, 8, 7 becomes 7, 8, 9, and 7
// and 8 stay. A shorter page is kept whole.
std::vector<json::Value> first_pins(Snowflake channel) {
  constexpr size_t COUNT = 2;
  std::vector<json::Value> page = build_channel_history(channel, {});
  std::ranges::reverse(page);
  page.resize(std::min(COUNT, page.size()));
  return page;
}

// The channel's pinned messages, as they were when they were pinned.
std::vector<json::Value>& pins_of(World& world, Snowflake channel) {
  const auto known = world.pins.find(channel);
  // The first pins are built only once for a channel. A list emptied later stays in the map, so
  // they don't come back.
  return known != world.pins.end() ? known->second : world.pins.emplace(channel, first_pins(channel)).first->second;
}

// Returns copies in the map's order. The kind is checked first, because the conditions passed in
// read the content as text.
template <class Matches> std::vector<json::Value> select(const World& world, Matches matches) {
  std::vector<json::Value> found;
  for (const auto& [id, message] : world.messages) {
    if (message["content"].kind() == json::Kind::Text && matches(message)) found.push_back(message);
  }
  return found;
}

}

void record_message(World& world, const json::Value& message) {
  if (const auto id = discord::model::id_from(message["id"])) world.messages.insert_or_assign(*id, message);
}

// Returns a copy: a change to it counts only after record_message has put it back.
std::optional<json::Value> stored_message(const World& world, Snowflake id) {
  const auto found = world.messages.find(id);
  return found == world.messages.end() ? std::nullopt : std::optional(found->second);
}

// Erasing the message isn't enough, since the prepared history would bring it back. Its id is
// therefore remembered as deleted.
void forget_message(World& world, Snowflake channel, Snowflake id) {
  set_message_pinned(world, channel, id, false);
  world.messages.erase(id);
  world.deleted.insert(id);
}

// Each message on the page must have a readable id, because the id is used without a check.
void bring_up_to_date(const World& world, std::vector<json::Value>& page) {
  const auto id_of = [](const json::Value& message) { return *discord::model::id_from(message["id"]); };
  std::erase_if(page, [&](const json::Value& message) { return world.deleted.contains(id_of(message)); });
  for (json::Value& message : page)
    if (auto stored = stored_message(world, id_of(message))) message = std::move(*stored);
}

std::vector<json::Value> pinned_messages(World& world, Snowflake channel) {
  std::vector<json::Value> pins = pins_of(world, channel);
  bring_up_to_date(world, pins);
  // Set on the copies at the end, since the stored versions that replaced them may not have the
  // flag.
  for (json::Value& message : pins) message.set("pinned", true);
  return pins;
}

void set_message_pinned(World& world, Snowflake channel, Snowflake id, bool pinned) {
  std::vector<json::Value>& pins = pins_of(world, channel);
  // Removes the old entry when pinning, too, so a message is never listed twice and moves to the
  // front: pinning 3 in 7, 5, 3 gives 3, 7, 5.
  std::erase_if(pins, [=](const json::Value& message) { return discord::model::id_from(message["id"]) == id; });
  if (!pinned) return;
  // Only a stored message can be added. message_page stores those it reads, so messages already
  // fetched can be pinned.
  if (auto message = stored_message(world, id)) pins.insert(pins.begin(), std::move(*message));
}

std::vector<json::Value> messages_after(const World& world, Snowflake channel, Snowflake after) {
  const auto id_of = [](const json::Value& message) { return *discord::model::id_from(message["id"]); };
  auto found = select(world, [&](const json::Value& message) {
    // The bound itself is left out, so the caller can put the result before a page that starts
    // with that message.
    return discord::model::id_from(message["channel_id"]) == channel && id_of(message) > after;
  });
  std::ranges::sort(found, std::ranges::greater(), id_of);
  return found;
}

// Only the content is lowered here, so the text must already be in lower case. An empty text
// matches each message that has text content.
std::vector<json::Value> find_messages(const World& world, std::string_view lower_case_text) {
  return select(world, [=](const json::Value& message) {
    return text::lower(message["content"].text()).contains(lower_case_text);
  });
}

std::vector<json::Value> find_mentions(const World& world) {
  return select(world, mentions_user);
}

// Compares the raw text with case, so "@Everyone" doesn't count. The content must be text, which
// select makes sure of for its callers.
bool mentions_user(const json::Value& message) {
  const std::string_view content = message["content"].text();
  return content.contains("<@1000>") || content.contains("@everyone") || content.contains("@here");
}

}
