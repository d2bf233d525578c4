#include "store/roles.h"

#include <algorithm>

#include "store/writer.h"

namespace store {
namespace {

bool is_news(const Writer& writer, Snowflake guild, Snowflake role) {
  Dates& dates = writer.index.dates;
  return writer.is_news(dates.roles[role]) && dates.is_older(dates.guilds[guild].roles, writer.as_of());
}

}

void set_role(Store& store, Snowflake guild, Role role, AsOf as_of) {
  const Writer writer(store, as_of);
  const auto known = writer->guilds.find(guild);
  if (known == writer->guilds.end() || !is_news(writer, guild, role.id)) return;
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
  if (known == writer->guilds.end() || !is_news(writer, guild, role)) return;
  std::erase_if(known->second.roles, [&](const Role& each) { return each.id == role; });
  for (auto& [user, member] : writer->members[guild]) std::erase(member.roles, role);
  writer.guild_changed(guild);
  ++writer->revisions.people;
}

}
