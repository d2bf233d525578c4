#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "discord/testing/multipart.h"
#include "discord/testing/permissions.h"
#include "discord/testing/request.h"
#include "discord/testing/world.h"

// What a route of the test server is given, and how it answers.
namespace discord::testing {

struct Answer {
  int status = 200;
  std::string body = {};  // JSON unless the type says otherwise
  std::string type = "application/json";
  std::function<void()> afterwards = {};  // once the answer is out
  std::string headers = {};               // further ones, as lines
};

Answer ok(const json::Value& body, int status = 200);
Answer done();  // 204
Answer error(int status, std::string_view message, int code = 0);

// These end the route with an error answer. They throw an exception that the router catches.
[[noreturn]] void refuse(int status, std::string_view message, int code = 0);
[[noreturn]] void refuse_field(std::string_view field, std::string_view why);  // 400, "Invalid Form Body"
void require(bool is_allowed);                                                 // otherwise 403, "Missing Permissions"
void require_text(const json::Value& record, std::string_view field, size_t shortest, size_t longest);

struct Call {
  World& world;
  const Seen& request;
  Person* me = nullptr;                 // null only in an open route
  std::vector<std::string_view> parts;  // the path's segments for each ":" in the pattern
  json::Value body;                     // of a multipart body: its plain fields
  std::vector<FormFile> files;          // of a multipart body

  Snowflake id(size_t place) const;
  std::string query(std::string_view name) const;  // decoded; empty: not given
  size_t limit(size_t usual) const;                // the query's "limit"
  std::string reason() const;                      // for the audit log; empty: none

  // The guild or channel that the first ":" names. Refuses if it doesn't exist, is hidden from me, or if I lack the
  // permission.
  Guild& guild(std::optional<Permission> needed = {}) const;
  Channel& channel(std::optional<Permission> needed = {}) const;
  Channel& open_channel() const;  // refuses an archived thread

  Person& person(size_t place) const;  // "@me" too; refuses an unknown one

  // The records that the query's "after", "before" and "limit" ask for, by rising id.
  json::Value page(std::vector<json::Value> records, std::string_view key, size_t usual_limit) const;
};

// Returns what identifies a record: its field `key` or, if a user is in that field, the user's id.
std::string_view key_of(const json::Value& record, std::string_view key);

json::Value only(const json::Value& body, std::initializer_list<std::string_view> keys);

// If the field holds a "data:" address, its picture is served from now on as /cdn/{folder}/{hash}.png, and the field
// holds the hash.
void keep_picture(World&, json::Value& record, std::string_view field, std::string_view folder);
std::string bytes_in_data_address(const json::Value& record, std::string_view field);  // refuses anything else

}
