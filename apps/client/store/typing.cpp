#include "store/typing.h"

#include <algorithm>

#include "base/json/reader.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/payload.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr auto SHOWN_FOR = std::chrono::seconds(10);

bool is_fresh(const TypingEntry& entry, Clock::time_point now) {
  return now - entry.since < SHOWN_FOR;
}

std::string typist_name(const Store& store, const json::Reader& payload, Snowflake channel, Snowflake id) {
  if (const User* known = user(store, id))
    return std::string(name_in(store, guild_of(store, channel), channel, *known));
  if (const auto member = part(payload, "member")) {
    const auto nick = member->get<std::string>("nick");
    const User stranger = member->get<User>("user");
    const std::string_view name = nick.empty() ? display_name(stranger) : nick;
    if (!name.empty()) return std::string(name);
  }
  return Writer::index_of(store).someone;
}

}

std::vector<const TypingEntry*> typists(const Store& store, Snowflake channel, Clock::time_point now) {
  std::vector<const TypingEntry*> shown;
  if (const auto* entries = look_up(store->typing, channel))
    for (const TypingEntry& entry : *entries)
      if (is_fresh(entry, now) && relationship_type(store, entry.user) != RelationshipType::Blocked)
        shown.push_back(&entry);
  return shown;
}

bool anyone_typing(const Store& store, Clock::time_point now) {
  return std::ranges::any_of(store->typing, [&](const auto& channel) {
    return std::ranges::any_of(channel.second, [&](const TypingEntry& entry) { return is_fresh(entry, now); });
  });
}

void apply_typing_start(Store& store, json::Reader& reader, AsOf as_of) {
  const auto channel = reader.get<Snowflake>("channel_id"), user = reader.get<Snowflake>("user_id");
  if (!channel.value || !user.value || is_me(store, user)) return;
  const auto now = Clock::now();
  const Writer writer(store, as_of);
  auto& entries = writer->typing[channel];
  std::erase_if(entries, [&](const TypingEntry& entry) { return entry.user != user && !is_fresh(entry, now); });
  TypingEntry typist{user, typist_name(store, reader, channel, user), now};
  const auto known = std::ranges::find(entries, user, &TypingEntry::user);
  if (known != entries.end())
    *known = std::move(typist);
  else
    entries.push_back(std::move(typist));
}

void clear_typing(Store& store, Snowflake channel, Snowflake user, AsOf as_of) {
  const Writer writer(store, as_of);
  auto* entries = look_up(writer->typing, channel);
  if (!entries) return;
  std::erase_if(*entries, [&](const TypingEntry& entry) { return entry.user == user; });
  if (entries->empty()) writer->typing.erase(channel);
}

void stop_typing(Store& store, Snowflake guild, Snowflake user, AsOf as_of) {
  std::vector<Snowflake> channels;
  for (const auto& [channel, entries] : store->typing)
    if (guild_of(store, channel) == guild) channels.push_back(channel);
  for (const Snowflake channel : channels) clear_typing(store, channel, user, as_of);
}

}
