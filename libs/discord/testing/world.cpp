/*
 * Finds and adds the accounts of the test server, passes dispatches on to groups of people, and
 * makes ids and time stamps. The three group functions choose the recipients and then call
 * World::tell for each, so `tell` must be set before any of them finds a recipient: an empty
 * std::function throws.
 */
#include "discord/testing/world.h"

#include <algorithm>
#include <chrono>
#include <mutex>

#include <fmt/chrono.h>

#include "base/text/encodings.h"
#include "base/text/strings.h"
#include "discord/testing/permissions.h"

namespace discord::testing {

// The first part of a token contains the account's id.
Person& World::add_person(std::string name, std::string password) {
  // Made first, because it is both the key in the map and a part of the token.
  const Snowflake id = new_id();
  return people[id] = {.id = id,
                       .name = std::move(name),
                       .password = std::move(password),
                       .token = text::base64(to_string(id)) + "." + text::random_hex(16)};
}

// The pointer stays valid while others are added, since a std::map doesn't move its entries.
Person* World::person_by_token(std::string_view token) {
  const auto found = std::ranges::find_if(people, [&](const auto& entry) { return entry.second.token == token; });
  return found == people.end() ? nullptr : &found->second;
}

Person* World::person_by_name(std::string_view name) {
  const auto found = std::ranges::find_if(people, [&](const auto& entry) { return entry.second.name == name; });
  return found == people.end() ? nullptr : &found->second;
}

void World::tell_guild(const Guild& guild, std::string_view name, const json::Value& data) const {
  for (const auto& [person, member] : guild.members) tell(person, name, data);
}

// Asks for the permissions of everybody in the world, so the same test serves for guild channels
// and conversations.
void World::tell_channel(const Channel& channel, std::string_view name, const json::Value& data) const {
  for (const auto& [id, person] : people)
    if (permissions_in(*this, channel, id).has(model::VIEW_CHANNEL)) tell(id, name, data);
}

void World::tell_all(std::string_view name, const json::Value& data, Snowflake but) const {
  for (const auto& [id, person] : people)
    if (id != but) tell(id, name, data);
}

// The server's ids contain the number of a machine, unlike those that clients make up for unsent messages.
Snowflake new_id() {
  using namespace std::chrono;
  constexpr uint64_t MACHINE = 1 << 12;
  static std::mutex mutex;
  static uint64_t last = 0;
  const std::lock_guard lock(mutex);
  const auto now = duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
  // Within one millisecond, or if the clock is set back, last + 1 wins: two quick calls give n and
  // n + 1. The lock keeps this true across threads.
  last = std::max(last + 1, model::snowflake_at(now).value | MACHINE);
  return {last};
}

Snowflake id_of(const json::Value& value) {
  return model::id_from(value).value_or(Snowflake{});
}

RelationshipType relationship(const Person& person, Snowflake other) {
  const auto known = person.relationships.find(other);
  return known == person.relationships.end() ? RelationshipType::None : known->second;
}

std::string timestamp(int64_t seconds_ahead) {
  return fmt::format("{:%Y-%m-%dT%H:%M:%S}.000000+00:00", fmt::gmtime(std::time(nullptr) + seconds_ahead));
}

// Works on its own copy of the record; a field that exists already is replaced.
json::Value merged(json::Value record, const json::Value& fields) {
  for (const auto& [key, value] : fields.members()) record.set(key, value);
  return record;
}

}
