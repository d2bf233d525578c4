/*
 * Makes working routes out of rows that describe a guild's data. A request leads to its guild and,
 * where named, its channel, with the permission checked on the way. Records are then built from
 * the row's defaults and the body, completed by the row's own function, stored, written to the
 * audit log and announced to members who may read them. Storing comes before announcing, since
 * some dispatches carry the whole list. Documents follow a shorter path with one object per guild.
 */
#include "discord/testing/collection.h"

#include <fmt/format.h>

#include "base/json/parse.h"
#include "base/text/encodings.h"
#include "discord/testing/audit.h"
#include "discord/testing/edits.h"

namespace discord::testing {
namespace {

using json::Value;

template <class Row> std::optional<Permission> reading_needs(const Row& row) {
  // Empty means that being a member of the guild is enough.
  return row.every_member_reads ? std::nullopt : std::optional(row.needs);
}

void tell_change(World& world, Guild& guild, const Collection& row, std::string_view dispatch, const Value& record) {
  const Value where = json::object({{"guild_id", guild.id}});
  for (const auto& [person, member] : guild.members) {
    // Permissions are worked out for each member, so those who can't read the list hear nothing of
    // it.
    if (!row.every_member_reads && !permissions_in(guild, person).has(row.needs)) continue;
    if (!dispatch.empty()) world.tell(person, dispatch, merged(record, where));
    // This sends the list as it is now, so callers must have stored or erased the record already.
    if (!row.list_dispatch.empty())
      world.tell(person, row.list_dispatch, merged(json::object({{row.name, guild.collections[row.name]}}), where));
  }
}

// The target in the audit log. Null: the record has no id of its own, as with an invite.
Value target_of(const Collection& row, const Value& record) {
  return model::id_from(key_of(record, row.key));
}

Value with_body(Value record, const Collection& row, const Value& body) {
  // The defaults must be valid JSON. They also act as the list of fields that may be set: with
  // defaults of {"name": ""}, a body of {"name": "tea", "id": "5"} changes the name alone.
  const Value settable = json::parse(row.defaults).value();
  for (const auto& [key, value] : body.members())
    if (settable.has(key)) record.set(key, value);
  return record;
}

// The guild or channel whose list a request means.
struct Owner {
  Guild& guild;
  // Set only if the path starts with "/channels/".
  std::optional<Snowflake> channel;
};

Owner owner_in_path(const Call& call, std::optional<Permission> needed) {
  if (!call.request.path.starts_with("/channels/")) return {call.guild(needed), {}};
  const Channel& channel = call.channel(needed);
  // A direct message channel has no guild whose collections could be used.
  if (!channel.guild) refuse(400, "Cannot execute action on a DM channel", 50003);
  return {call.world.guilds.at(*channel.guild), channel.id};
}

// Both refer to the world's own data. Adding to or erasing from the list can invalidate `record`.
struct Found {
  Guild& guild;
  Value& record;
};

// A path like "/webhooks/:" doesn't name the guild.
Found record_in_path(const Call& call, const Collection& row, std::optional<Permission> needed) {
  const std::string key = text::percent_decode(call.parts.back());
  // With more than one ":" the first names a guild or channel, and the permission is checked here.
  // With one, all guilds are searched and the check has to wait until the record shows which guild
  // is meant.
  const Guild* const named = call.parts.size() > 1 ? &owner_in_path(call, needed).guild : nullptr;
  for (auto& [id, guild] : call.world.guilds) {
    Value* const record = !named || named == &guild ? find_record(guild, row, key) : nullptr;
    if (!record) continue;
    // A record found without a named guild is checked now; for a named one it has been done.
    require(named || !needed || permissions_in(guild, call.me->id).has(*needed));
    return {guild, *record};
  }
  refuse(404, row.unknown, row.unknown_code);
}

bool has_own_right(const Call& call, const Collection& row) {
  // An empty `own_needs` ends this before the path is read, which matters for paths whose first
  // ":" is no guild or channel.
  return row.own_needs && permissions_in(owner_in_path(call, {}).guild, call.me->id).has(*row.own_needs);
}

Found record_to_change(const Call& call, const Collection& row) {
  // The first lookup asks for no permission, as it only finds out whose record it is. The second
  // one asks for the right that fits: `own_needs` for the caller's own record, `needs` for anyone
  // else's.
  const bool is_own =
      has_own_right(call, row) && id_of(record_in_path(call, row, {}).record["user"]["id"]) == call.me->id;
  return record_in_path(call, row, is_own ? *row.own_needs : row.needs);
}

Answer list(Call& call, const Collection& row) {
  const auto [guild, channel] = owner_in_path(call, reading_needs(row));
  // This is a copy, so filtering and paging leave the stored list alone.
  std::vector<Value> records = guild.collections[row.name];
  // Through a channel's path only its records stay; the guild's path lists them all.
  if (channel) std::erase_if(records, [&](const Value& record) { return id_of(record["channel_id"]) != channel; });
  return ok(call.page(std::move(records), row.key, 1000));
}

Answer create(Call& call, const Collection& row) {
  const auto [guild, channel] =
      owner_in_path(call, has_own_right(call, row) ? row.own_needs : row.creating_needs.value_or(row.needs));
  Value record = with_body(json::parse(row.defaults).value(), row, call.body);
  // The id is set before `complete` runs, so that function can use it. For another key `complete`
  // has to supply the value.
  if (row.key == "id") record.set("id", new_id());
  if (channel) record = merged(record, json::object({{"guild_id", guild.id}, {"channel_id", *channel}}));
  // This may throw a refusal, so it comes before anything is stored.
  if (row.complete) row.complete(call, guild, record, true);
  add_record(call, guild, row, record);
  return ok(record, row.created_status);
}

Answer get(Call& call, const Collection& row) {
  return ok(record_in_path(call, row, reading_needs(row)).record);
}

Answer change(Call& call, const Collection& row) {
  const auto [guild, kept] = record_to_change(call, row);
  // The work is done on a copy, so a refusal from `complete` leaves the stored record as it was.
  Value record = with_body(kept, row, call.body);
  if (row.complete) row.complete(call, guild, record, false);
  // The audit entry needs the old state, so it is written before the next line replaces it.
  audit(call, guild, {row.audit.changed, target_of(row, record), kept, record});
  kept = record;
  tell_change(call.world, guild, row, row.dispatch.changed, record);
  return ok(record);
}

Answer remove(Call& call, const Collection& row) {
  const auto [guild, record] = record_to_change(call, row);
  remove_record(call, guild, row, key_of(record, row.key));
  return done();
}

}

void add_record(const Call& call, Guild& guild, const Collection& row, Value record) {
  // The record must be in the list before tell_change() sends that list.
  guild.collections[row.name].push_back(record);
  audit(call, guild, {.action = row.audit.created, .target = target_of(row, record), .after = record});
  tell_change(call.world, guild, row, row.dispatch.created, record);
}

void remove_record(const Call& call, Guild& guild, const Collection& row, std::string_view key) {
  const Value* const kept = find_record(guild, row, key);
  if (!kept) refuse(404, row.unknown, row.unknown_code);
  // The copy outlives the erasing, for the log and the dispatch. It also keeps std::erase from
  // comparing with an element that it is moving. `key` may point into the stored record, so it
  // isn't read after this.
  const Value record = *kept;
  std::erase(guild.collections[row.name], record);
  audit(call, guild, {.action = row.audit.removed, .target = target_of(row, record), .before = record});
  tell_change(call.world, guild, row, row.dispatch.removed, record);
}

Value* find_record(Guild& guild, const Collection& row, std::string_view key) {
  // The first match wins. The pointer holds until the list changes.
  for (Value& record : guild.collections[row.name])
    if (key_of(record, row.key) == key) return &record;
  return nullptr;
}

Value& document(Guild& guild, const Document& row) {
  // The defaults are stored on first use; later calls return what is kept.
  return guild.documents.try_emplace(std::string(row.name), json::parse(row.defaults).value()).first->second;
}

std::vector<MadeRoute> routes_of(const Collection& row) {
  std::vector<MadeRoute> routes;
  const auto add = [&](std::string_view method, std::string_view pattern, Answer (*answer)(Call&, const Collection&)) {
    // The row is captured by reference, so it must live as long as the routes.
    routes.push_back({method, std::string(pattern), [&row, answer](Call& call) { return answer(call, row); }});
  };
  add("GET", row.path, list);
  // Records made below channels also get a list for the whole guild.
  if (row.path.starts_with("/channels/")) add("GET", fmt::format("/guilds/:/{}", row.name), list);
  add("GET", row.record_path, get);
  add("DELETE", row.record_path, remove);
  // Without defaults there is nothing to build a record from, so such rows can be read and deleted
  // from but get no POST or PATCH.
  if (row.defaults.empty()) return routes;
  add("POST", row.path, create);
  add("PATCH", row.record_path, change);
  return routes;
}

std::vector<MadeRoute> routes_of(const Document& row) {
  const auto read = [&row](Call& call) { return ok(document(call.guild(reading_needs(row)), row)); };
  const auto write = [&row](Call& call) {
    Guild& guild = call.guild(row.needs);
    Value& kept = document(guild, row);
    // The merged value is computed first, then swapped in, and the old one is returned for the
    // audit log. A body of {"enabled": true} leaves the other fields as they were, with PUT as
    // with PATCH.
    const Value before = std::exchange(kept, merged(kept, call.body));
    audit(call, guild, {row.audit, guild.id, before, kept});
    tell_guild_changed(call.world, guild);
    return ok(kept);
  };
  const std::string path(row.path);
  return {{"GET", path, read}, {"PATCH", path, write}, {"PUT", path, write}};
}

}
