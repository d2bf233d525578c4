/*
 * Changes single roles in a known guild's list and, on removal, in its members too, unless there
 * is newer news of the role or of the whole list.
 */
#include "store/roles.h"

#include <algorithm>

#include "store/writer.h"

namespace store {
namespace {

// A whole list that came later already has or lacks the role, so an older single change must not
// touch it.
bool has_newer_list(const Writer& writer, Snowflake guild) {
  return !writer.index.dates.is_older(writer.index.dates.guilds[guild].roles, writer.as_of());
}

}

void set_role(Store& store, Snowflake guild, Role role, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto known = writer->guilds.find(guild);
  if (known == writer->guilds.end() || has_newer_list(writer, guild)) return;
  if (!writer.take_news(writer.index.dates.roles[role.id])) return;
  std::vector<Role>& roles = known->second.roles;
  const auto place = std::ranges::find(roles, role.id, &Role::id);
  if (place == roles.end())
    roles.push_back(std::move(role));
  else
    *place = std::move(role);
  writer.guild_changed(guild);
}

void remove_role(Store& store, Snowflake guild, Snowflake role, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto known = writer->guilds.find(guild);
  if (known == writer->guilds.end() || has_newer_list(writer, guild)) return;
  if (!writer.take_last_word(writer.index.dates.roles[role])) return;
  std::erase_if(known->second.roles, [&](const Role& each) { return each.id == role; });
  // Members carry role ids, which would otherwise go on naming a role that is gone.
  for (auto& [user, member] : writer->members[guild]) std::erase(member.roles, role);
  writer.guild_changed(guild);
  ++writer->revisions.people;
}

}
