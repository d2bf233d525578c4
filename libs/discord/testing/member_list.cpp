#include "discord/testing/member_list.h"

#include <algorithm>

#include "discord/model/member_list_id.h"
#include "discord/testing/permissions.h"
#include "discord/testing/records.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

// Hoisted roles from the highest down, then "online", then "offline".
struct Group {
  int64_t order = 0;
  std::string id;
  auto operator<=>(const Group&) const = default;
};

bool is_offline(const Person& person) {
  return presence_record(person)["status"].text() == "offline";
}

Group group_of(const Guild& guild, const Person& person) {
  if (is_offline(person)) return {2, "offline"};
  Group group{1, "online"};
  for (const auto& [id, role] : guild.roles)
    if (role["hoist"].boolean() && id != guild.id && has_role(guild, person.id, id))
      group = std::min(group, {-int64_t(role["position"].integer().value_or(0)), to_string(id)});
  return group;
}

std::string list_id(const World& world, const Guild& guild, const Channel& channel) {
  const Permissions everyone{id_of(guild.roles.at(guild.id)["permissions"]).value};
  return model::member_list_id(guild.id, everyone, overwrites_of(world, channel));
}

}

Value member_list(const World& world, const Channel& channel, const Value& ranges) {
  const Guild& guild = world.guilds.at(*channel.guild);
  std::map<Group, std::multimap<std::string_view, const Person*>> viewers;
  for (const auto& [id, member] : guild.members) {
    const Person& person = world.people.at(id);
    if (permissions_in(world, channel, id).has(model::VIEW_CHANNEL))
      viewers[group_of(guild, person)].emplace(person.name, &person);
  }

  const auto is_online = [&](const auto& member) { return !is_offline(world.people.at(member.first)); };
  Value groups = json::list(), operations = json::list();
  std::vector<Value> rows;
  for (const auto& [group, people] : viewers) {
    const Value heading = object({{"id", group.id}, {"count", people.size()}});
    groups.push(heading);
    rows.push_back(object({{"group", heading}}));
    for (const auto& [name, person] : people) {
      const Value presence = object({{"presence", presence_record(*person)}});
      rows.push_back(object({{"member", merged(member_record(world, guild, person->id), presence)}}));
    }
  }
  for (const Value& range : ranges.items()) {
    if (range.items().size() != 2) continue;
    const uint64_t first = range.items()[0].integer().value_or(0), last = range.items()[1].integer().value_or(0);
    Value items = json::list();
    for (uint64_t i = first; i <= last && i < rows.size(); ++i) items.push(rows[i]);
    operations.push(object({{"op", "SYNC"}, {"range", range}, {"items", std::move(items)}}));
  }
  return object({{"guild_id", guild.id},
                 {"id", list_id(world, guild, channel)},
                 {"member_count", guild.members.size()},
                 {"online_count", std::ranges::count_if(guild.members, is_online)},
                 {"groups", std::move(groups)},
                 {"ops", std::move(operations)}});
}

Value member_chunk(const World& world, const Guild& guild, const Value& request) {
  const auto wanted = request["user_ids"].items();
  const uint64_t limit = request["limit"].integer().value_or(0);
  Value members = json::list(), presences = json::list();
  for (const auto& [id, kept] : guild.members) {
    if (limit && members.items().size() == limit) break;
    Value member = member_record(world, guild, id);
    if (wanted.empty() ? !is_called(member, request["query"].text()) : !std::ranges::count(wanted, id, id_of)) continue;
    members.push(std::move(member));
    presences.push(presence_record(world.people.at(id)));
  }
  Value not_found = json::list();
  for (const Value& id : wanted)
    if (!guild.members.contains(id_of(id))) not_found.push(id);
  return object({{"guild_id", guild.id},
                 {"members", std::move(members)},
                 {"not_found", std::move(not_found)},
                 {"presences", std::move(presences)},
                 {"nonce", request["nonce"]},
                 {"chunk_index", 0},
                 {"chunk_count", 1}});
}

}
