#include "store/guild_order.h"

#include <algorithm>

#include "store/writer.h"

namespace store {
namespace {

// When I joined the guild, as an id of that moment. While that is unknown, it counts as just now.
Snowflake joined(const Writer& writer, Snowflake guild) {
  const auto* members = writer->me ? look_up(writer->members, guild) : nullptr;
  const Member* me = members ? look_up(*members, writer->me->id) : nullptr;
  return me && me->joined.value ? me->joined : Snowflake{UINT64_MAX};
}

}

// Guilds in no folder come first, the newest on top.
void order_guilds(const Writer& writer) {
  std::ranges::stable_sort(writer.index.joined_guilds, std::greater(),
                           [&](Snowflake guild) { return joined(writer, guild); });
  std::vector<Snowflake> in_folders;
  std::unordered_set<Snowflake> placed;
  for (const GuildFolder& folder : writer->guild_folders)
    for (const Snowflake guild : folder.guild_ids)
      if (writer->guilds.contains(guild) && placed.insert(guild).second) in_folders.push_back(guild);

  auto& order = writer->guild_order;
  order.clear();
  for (const Snowflake guild : writer.index.joined_guilds)
    if (placed.insert(guild).second) order.push_back(guild);
  order.insert(order.end(), in_folders.begin(), in_folders.end());
  ++writer->revisions.guilds;
}

void set_guild_folders(Store& store, std::vector<GuildFolder> folders, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer.take_news(writer.index.dates.folders)) return;
  writer->guild_folders = std::move(folders);
  order_guilds(writer);
}

void set_favourites(Store& store, bool show, std::vector<Favourite> favourites, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer.take_news(writer.index.dates.favourites)) return;
  std::ranges::sort(favourites, {}, [](const Favourite& f) { return std::pair(f.position, f.channel); });
  writer->show_favourites = show;
  writer->favourites = std::move(favourites);
  ++writer->revisions.settings;
}

}
