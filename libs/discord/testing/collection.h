#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "discord/testing/routes.h"

// Data that a guild keeps as JSON. One row describes its routes, permission check, dispatches and audit log.
namespace discord::testing {

template <class T> struct ByChange {
  T created{}, changed{}, removed{};
};

// A list of records in Guild::collections. Example: routes/emoji.cpp.
struct Collection {
  std::string_view name;

  // GET lists, POST creates. Below "/channels/:" records get a "channel_id", and "/guilds/:/{name}" lists them all.
  std::string_view path;
  std::string_view record_path;  // GET, PATCH, DELETE; its last ":" is the key
  std::string_view key = "id";   // "id" is made here, any other by `complete`

  Permission needs{};
  std::optional<Permission> creating_needs{};  // if creating needs another one
  std::optional<Permission> own_needs{};       // enough to create, and to change records whose "user" is the caller
  bool every_member_reads = false;
  bool is_in_guild_record = false;  // under its name

  // A new record as JSON. Requests can set only the fields that it lists. Empty: no POST and no PATCH.
  std::string_view defaults;

  // Checks a new or changed record and adds what the server adds. It may refuse.
  void (*complete)(Call&, Guild&, json::Value& record, bool is_new) = nullptr;
  int created_status = 200;

  ByChange<std::string_view> dispatch;  // with the record and its "guild_id"; to those who may read it
  std::string_view list_dispatch;       // after any change, with the whole list under its name
  ByChange<int> audit;                  // the audit log's action types
  std::string_view unknown = "404: Not Found";
  int unknown_code = 0;
};

// For routes that a collection doesn't make itself. These functions notify clients and write the audit log. The caller
// checks the permission.
void add_record(const Call&, Guild&, const Collection&, json::Value record);
void remove_record(const Call&, Guild&, const Collection&, std::string_view key);

json::Value* find_record(Guild&, const Collection&, std::string_view key);  // null: there is none

// One object in Guild::documents, such as the widget's settings: GET reads it, PATCH and PUT set its fields.
struct Document {
  std::string_view name, path;
  Permission needs{};
  bool every_member_reads = false;
  std::string_view defaults;  // JSON
  int audit = 0;
};

json::Value& document(Guild&, const Document&);

// For the router.
struct MadeRoute {
  std::string_view method;
  std::string pattern;
  std::function<Answer(Call&)> answer;
};
std::vector<MadeRoute> routes_of(const Collection&);
std::vector<MadeRoute> routes_of(const Document&);

}
