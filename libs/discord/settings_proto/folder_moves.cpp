#include "discord/settings_proto/folder_moves.h"

#include <algorithm>
#include <utility>

namespace discord::settings_proto {
namespace {

using Folders = std::vector<GuildFolder>;

bool holds(const GuildFolder& folder, Snowflake guild) {
  return std::ranges::find(folder.guild_ids, guild) != folder.guild_ids.end();
}

Folders::iterator find_folder(Folders& folders, uint64_t id) {
  return std::ranges::find_if(folders, [=](const GuildFolder& folder) { return folder.id == int64_t(id); });
}

Folders::iterator find_holder(Folders& folders, uint64_t guild) {
  return std::ranges::find_if(folders, [=](const GuildFolder& folder) { return holds(folder, {guild}); });
}

bool is_after(Placement placement) {
  return placement == Placement::AfterFolder || placement == Placement::AfterGuild;
}

void take_out(Folders& folders, Snowflake guild) {
  for (GuildFolder& folder : folders) std::erase(folder.guild_ids, guild);
  std::erase_if(folders, [](const GuildFolder& folder) { return folder.guild_ids.empty(); });
}

bool same_order(const Folders& a, const Folders& b) {
  return std::ranges::equal(
      a, b, [](const GuildFolder& x, const GuildFolder& y) { return x.id == y.id && x.guild_ids == y.guild_ids; });
}

// Puts the server right beside the target: into its folder if it is in one, otherwise outside all folders.
bool insert_beside(Folders& folders, Snowflake guild, Placement placement, uint64_t target) {
  const auto holder = find_holder(folders, target);
  if (holder == folders.end()) return false;
  if (holder->id) {
    auto& guilds = holder->guild_ids;
    guilds.insert(std::ranges::find(guilds, Snowflake{target}) + is_after(placement), guild);
  } else {
    folders.insert(holder + is_after(placement), GuildFolder{.guild_ids = {guild}});
  }
  return true;
}

bool insert_guild(Folders& folders, Snowflake guild, Placement placement, uint64_t target) {
  switch (placement) {
  case Placement::Top:
    folders.insert(folders.begin(), GuildFolder{.guild_ids = {guild}});
    return true;
  case Placement::End:
    folders.push_back(GuildFolder{.guild_ids = {guild}});
    return true;
  case Placement::BeforeGuild:
  case Placement::AfterGuild:
    return insert_beside(folders, guild, placement, target);
  default:
    break;
  }
  const auto folder = find_folder(folders, target);
  if (folder == folders.end()) return false;
  if (placement == Placement::IntoFolder)
    folder->guild_ids.push_back(guild);
  else
    folders.insert(folder + is_after(placement), GuildFolder{.guild_ids = {guild}});
  return true;
}

}

bool place_guild(Folders& folders, Snowflake guild, Placement placement, uint64_t target) {
  const bool beside_guild = placement == Placement::BeforeGuild || placement == Placement::AfterGuild;
  if (beside_guild && guild.value == target) return false;
  Folders changed = folders;
  take_out(changed, guild);
  if (!insert_guild(changed, guild, placement, target) || same_order(changed, folders)) return false;
  folders = std::move(changed);
  return true;
}

bool place_folder(Folders& folders, int64_t id, Placement placement, uint64_t target) {
  if (placement == Placement::IntoFolder) return false;
  Folders changed = folders;
  const auto place = find_folder(changed, uint64_t(id));
  if (place == changed.end()) return false;
  GuildFolder moved = std::move(*place);
  changed.erase(place);

  auto to = changed.begin();
  if (placement == Placement::End) {
    to = changed.end();
  } else if (placement == Placement::BeforeFolder || placement == Placement::AfterFolder) {
    to = find_folder(changed, target);
    if (to == changed.end()) return false;
    to += is_after(placement);
  } else if (placement != Placement::Top) {
    if (holds(moved, {target})) return false;
    to = find_holder(changed, target);
    to = to == changed.end() ? changed.begin() : to + is_after(placement);
  }
  changed.insert(to, std::move(moved));
  if (same_order(changed, folders)) return false;
  folders = std::move(changed);
  return true;
}

}
