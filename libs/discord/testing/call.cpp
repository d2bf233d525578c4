/*
 * Gives routes their answers, their checks and their access to the request. Refusals are thrown as
 * Answer objects, so a route can use a looked-up guild, channel or person without testing for
 * failure. The lookups read the path's segments, and paging and limits read the query. Picture
 * fields are decoded here and stored among the world's files.
 */
#include "discord/testing/call.h"

#include <algorithm>

#include <fmt/format.h>

#include "base/text/encodings.h"
#include "base/text/strings.h"

namespace discord::testing {

Answer ok(const json::Value& body, int status) {
  return {status, to_text(body)};
}

Answer done() {
  return {204};
}

Answer error(int status, std::string_view message, int code) {
  return ok(json::object({{"message", message}, {"code", code}}), status);
}

void refuse(int status, std::string_view message, int code) {
  throw error(status, message, code);
}

void refuse_field(std::string_view field, std::string_view why) {
  // The errors sit in a list under "_errors", below the field's name, next to the general message
  // and code.
  const json::Value errors = json::list({json::object({{"code", "BASE_TYPE_INVALID"}, {"message", why}})});
  throw ok(json::object({{"message", "Invalid Form Body"},
                         {"code", 50035},
                         {"errors", json::object({{field, json::object({{"_errors", errors}})}})}}),
           400);
}

void require(bool is_allowed) {
  if (!is_allowed) refuse(403, "Missing Permissions", 50013);
}

void require_text(const json::Value& record, std::string_view field, size_t shortest, size_t longest) {
  // In UTF-8, bytes of the form 10xxxxxx continue a character, so counting the others counts code
  // points: "é" has two bytes and a length of 1.
  const auto starts_character = [](char byte) { return (byte & 0xC0) != 0x80; };
  const auto length = size_t(std::ranges::count_if(record[field].text(), starts_character));
  if (length < shortest || length > longest)
    refuse_field(field, fmt::format("Must be between {} and {} in length.", shortest, longest));
}

Snowflake Call::id(size_t place) const {
  // A segment that isn't an id becomes the zero Snowflake, so lookups treat it like any other id.
  // `place` isn't checked and must be below the number of ":" in the pattern.
  return model::id_from(parts[place]).value_or(Snowflake{});
}

std::string Call::query(std::string_view name) const {
  const size_t start = request.path.find('?');
  if (start == request.path.npos) return {};
  for (const std::string_view pair : text::split(std::string_view(request.path).substr(start + 1), '&'))
    if (pair.starts_with(name) && pair.substr(name.size()).starts_with('='))
      return text::form_decode(pair.substr(name.size() + 1));
  return {};
}

size_t Call::limit(size_t usual) const {
  // A missing or unreadable limit gives the usual one. There is no upper bound here.
  return model::id_from(query("limit")).value_or(Snowflake{usual}).value;
}

std::string Call::reason() const {
  return text::percent_decode(net::find_header(request.headers, "x-audit-log-reason").value_or(""));
}

Guild& Call::guild(std::optional<Permission> needed) const {
  // The order decides the answer: 404 for an unknown guild, then 403 for someone who isn't a
  // member, and then the permission. `me` is dereferenced, so open routes can't call this.
  const auto found = world.guilds.find(id(0));
  if (found == world.guilds.end()) refuse(404, "Unknown Guild", 10004);
  if (!found->second.members.contains(me->id)) refuse(403, "Missing Access", 50001);
  require(!needed || permissions_in(found->second, me->id).has(*needed));
  return found->second;
}

Channel& Call::channel(std::optional<Permission> needed) const {
  const auto found = world.channels.find(id(0));
  if (found == world.channels.end()) refuse(404, "Unknown Channel", 10003);
  const Permissions mine = permissions_in(world, found->second, me->id);
  // Seeing the channel is required even if the route asks for no permission.
  if (!mine.has(model::VIEW_CHANNEL)) refuse(403, "Missing Access", 50001);
  require(!needed || mine.has(*needed));
  return found->second;
}

Channel& Call::open_channel() const {
  Channel& found = channel();
  // A channel without "thread_metadata" reads as not archived and passes.
  if (found.record["thread_metadata"]["archived"].boolean()) refuse(400, "Thread is archived", 50083);
  return found;
}

Person& Call::person(size_t place) const {
  if (parts[place] == "@me") return *me;
  const auto found = world.people.find(id(place));
  if (found == world.people.end()) refuse(404, "Unknown User", 10013);
  return found->second;
}

json::Value Call::page(std::vector<json::Value> records, std::string_view key, size_t usual_limit) const {
  const auto id = [&](const json::Value& record) { return model::id_from(key_of(record, key)); };
  const auto after = model::id_from(query("after")), before = model::id_from(query("before"));
  // An empty optional compares less than any id, so a record without one is dropped when "after"
  // is given, but "before" alone keeps it.
  std::erase_if(records,
                [&](auto& record) { return (after && id(record) <= after) || (before && id(record) >= before); });
  std::ranges::stable_sort(records, {}, id);
  const auto surplus = ptrdiff_t(records.size() - std::min(records.size(), limit(usual_limit)));
  // The surplus goes from the end farther from the cursor, which relies on the sorting above. With
  // ids 1 to 10 and a limit of 3, before=8 leaves 1 to 7, drops the first four and gives 5, 6, 7;
  // after=2 leaves 3 to 10 and gives 3, 4, 5.
  const auto first_dropped = before ? records.begin() : records.end() - surplus;
  records.erase(first_dropped, first_dropped + surplus);
  return records;
}

std::string_view key_of(const json::Value& record, std::string_view key) {
  const json::Value& field = record[key];
  return (field.kind() == json::Kind::Object ? field["id"] : field).text();
}

json::Value only(const json::Value& body, std::initializer_list<std::string_view> keys) {
  json::Value fields = json::object({});
  for (const std::string_view key : keys)
    if (body.has(key)) fields.set(std::string(key), body[key]);
  return fields;
}

void keep_picture(World& world, json::Value& record, std::string_view field, std::string_view folder) {
  // Anything else stays as it is, such as null or the hash of a picture kept earlier.
  if (!record[field].text().starts_with("data:")) return;
  std::string bytes = bytes_in_data_address(record, field);
  // The prefix "a_" marks an animated picture. The bytes must be looked at before the next line
  // moves them away.
  const std::string hash = (bytes.starts_with("GIF8") ? "a_" : "") + text::random_hex(16);
  world.files[fmt::format("{}/{}", folder, hash)] = std::move(bytes);
  record.set(std::string(field), hash);
}

std::string bytes_in_data_address(const json::Value& record, std::string_view field) {
  constexpr std::string_view MARK = ";base64,";
  const std::string_view address = record[field].text();
  // In "data:image/png;base64,AAAA" the mark is at 14 and is 8 long, so the data starts at 22. A
  // wrong start, a missing mark, bad base64 and empty data all end in the same refusal.
  const size_t mark = address.starts_with("data:") ? address.find(MARK) : address.npos;
  const auto bytes = mark == address.npos ? std::nullopt : text::from_base64(address.substr(mark + MARK.size()));
  if (!bytes || bytes->empty()) refuse_field(field, "Invalid image data");
  return *bytes;
}

}
