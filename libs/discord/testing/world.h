#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json/value.h"
#include "discord/model/snowflake.h"

// What the test server knows, and whom it tells about changes.
namespace discord::testing {

using model::Snowflake;

struct Person {
  Snowflake id;
  std::string name, password, token;
  json::Value presence;                 // as told by their client; null: offline
  std::map<int, std::string> settings;  // protobuf records by type, in base64
  std::map<int, uint64_t> settings_version;
  std::map<Snowflake, Snowflake> last_read;  // by channel
  std::map<Snowflake, int> relationships;    // 1 friend, 2 blocked, 3 incoming, 4 outgoing
};

struct Channel {
  json::Value record;
  std::optional<Snowflake> guild;
  std::vector<Snowflake> people;      // of a conversation
  std::vector<json::Value> messages;  // the newest last
};

struct World {
  World();

  Person& add_person(std::string name, std::string password);
  Person* person_by_token(std::string_view token);
  Person* person_by_name(std::string_view name);
  Snowflake new_id();  // later ones are greater

  std::set<Snowflake> guild_ids() const;
  json::Value ready(const Person&, std::string_view session) const;
  json::Value conversation(const Channel&, Snowflake viewer) const;  // its record, which names the others
  json::Value ready_supplemental() const;
  json::Value members(Snowflake guild, const std::vector<Snowflake>& wanted) const;  // none wanted: all
  json::Value member_list(Snowflake guild) const;

  bool sees(const Person&, const Channel&) const;
  void tell_channel(const Channel&, std::string_view name, const json::Value& data);
  void tell_all(std::string_view name, const json::Value& data, Snowflake but = {});

  std::map<Snowflake, Person> people;
  std::map<Snowflake, Channel> channels;
  std::map<std::string, std::string> files;  // what was uploaded, by its path
  std::function<void(Snowflake person, std::string_view name, const json::Value& data)> tell;

 private:
  uint64_t last_id_ = 0;
};

json::Value user_record(const Person&);

}
