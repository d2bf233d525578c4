#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "base/type_key.h"
#include "discord/model/relationship.h"
#include "discord/model/snowflake.h"

// What the test server knows, and how it notifies people of changes. A new subject needs no new member here: it keeps
// its JSON under a name in the `documents` or `collections` of the person, guild or channel that it concerns, and
// anything else in World::state.
namespace discord::testing {

using model::RelationshipType, model::Snowflake;

using Documents = std::map<std::string, json::Value>;                      // by name: "widget"
using Collections = std::map<std::string_view, std::vector<json::Value>>;  // by a constant name: "bans"

struct Person {
  Snowflake id;
  std::string name, password, token;
  json::Value user;                     // further fields of the user record: "global_name", "avatar", "bot"
  json::Value presence;                 // as told by their client; null: offline
  std::map<int, std::string> settings;  // protobuf records by type, in base64
  std::map<int, uint64_t> settings_version;
  std::map<Snowflake, Snowflake> last_read;             // by channel
  std::map<Snowflake, uint64_t> mentions;               // unread ones, by channel
  std::map<Snowflake, RelationshipType> relationships;  // without an entry: none
  Documents documents;
  Collections collections;
};

struct Guild {
  Snowflake id;
  json::Value record;                        // without roles, channels and collections
  std::map<Snowflake, json::Value> roles;    // @everyone has the guild's id
  std::map<Snowflake, json::Value> members;  // by person; without "user"
  Documents documents;
  Collections collections;
};

struct Channel {
  Snowflake id;
  json::Value record;  // with its permission overwrites
  std::optional<Snowflake> guild;
  std::vector<Snowflake> people;      // of a conversation
  std::vector<json::Value> messages;  // the newest last
  Documents documents;
  Collections collections;
};

struct World {
  Person& add_person(std::string name, std::string password);
  Person* person_by_token(std::string_view token);
  Person* person_by_name(std::string_view name);

  // These send gateway dispatches: to one person, to a guild's members, to those who may view a channel, to everybody.
  std::function<void(Snowflake person, std::string_view name, const json::Value& data)> tell;
  void tell_guild(const Guild&, std::string_view name, const json::Value& data) const;
  void tell_channel(const Channel&, std::string_view name, const json::Value& data) const;
  void tell_all(std::string_view name, const json::Value& data, Snowflake but = {}) const;

  // Returns the world's only value of that type, and creates it when first asked for.
  template <class State> State& state() {
    std::shared_ptr<void>& kept = states[&base::type_key<State>];
    if (!kept) kept = std::make_shared<State>();
    return *static_cast<State*>(kept.get());
  }

  std::string address;  // where this server is reached
  std::map<Snowflake, Person> people;
  std::map<Snowflake, Guild> guilds;
  std::map<Snowflake, Channel> channels;
  std::map<std::string, std::string> files;  // what was uploaded, by its path below /cdn/
  Documents documents;
  Collections collections;
  std::map<const void*, std::shared_ptr<void>> states;
};

// Each new id is greater than the last, and no two worlds of a process share one: clients keep caches by account id.
Snowflake new_id();

Snowflake id_of(const json::Value&);               // 0: it is no id
std::string timestamp(int64_t seconds_ahead = 0);  // ISO 8601

RelationshipType relationship(const Person&, Snowflake other);

// Returns the record with these fields set.
json::Value merged(json::Value record, const json::Value& fields);

}
