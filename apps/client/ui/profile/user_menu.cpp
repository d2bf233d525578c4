#include "ui/profile/user_menu.h"

#include <algorithm>
#include <string>
#include <utility>

#include <fmt/format.h>

#include "app/people/friend_changes.h"
#include "app/people/invites.h"
#include "app/people/profiles.h"
#include "app/wishes/people.h"
#include "discord/addresses.h"
#include "media/image_addresses.h"
#include "store/channel_tree.h"
#include "store/guilds.h"
#include "store/permissions.h"
#include "store/relationships.h"
#include "store/users.h"
#include "ui/context_menu/context_menu.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/header/profile_banner.h"
#include "ui/profile/popout_host.h"

namespace ui::profile::user_menu {
namespace {

using context_menu::copy_item, context_menu::MenuItems;

// The servers to which I may invite them, except for those where they are already.
MenuItems invite_items(App& app, Snowflake user, const UserProfile* profile) {
  const store::Store& store = app.store();
  MenuItems items;
  for (const Snowflake id : store->guild_order) {
    const Guild* guild = store::guild(store, id);
    const bool is_there = profile && std::ranges::count(profile->mutual_guilds, id, &MutualGuild::id) > 0;
    if (!guild || is_there || !store::guild_permissions(store, id).has(CREATE_INSTANT_INVITE) ||
        !store::first_text_channel(store, id))
      continue;
    items.push_back({.label = guild->name, .action = [=](App& app) { app::invite_user(app, id, user); }});
  }
  return items;
}

MenuItems copy_items(const User& user, const UserProfile* profile) {
  constexpr int LARGE = 1024;
  MenuItems items;
  items.push_back(copy_item("Copy User ID", to_string(user.id), "", "User ID copied."));
  items.push_back(copy_item("Copy Profile Link",
                            fmt::format("{}/users/{}", discord::addresses::WEB, to_string(user.id)), "",
                            "Profile link copied."));
  if (!user.avatar.empty())
    items.push_back(
        copy_item("Copy Avatar Image Link", profile::moving_avatar_url(user, LARGE), "", "Avatar link copied."));
  if (const std::string banner = profile ? banner_url(*profile) : ""; !banner.empty())
    items.push_back(
        copy_item("Copy Banner Image Link", media::with_size_param(banner, LARGE), "", "Banner link copied."));
  return items;
}

MenuItems distance_items(App& app, const User& user) {
  if (store::is_me(app.store(), user.id)) return {};
  const Relationship* relationship = store::relationship(app.store(), user.id);
  const bool is_blocked = relationship && relationship->type == RelationshipType::Blocked;
  const bool is_ignored = relationship && relationship->user_ignored;
  MenuItems items;
  if (!user.bot && !is_blocked)
    items.push_back({.label = is_ignored ? "Unignore" : "Ignore",
                     .action = [=, id = user.id](App& app) { app::set_ignored(app, id, !is_ignored); }});
  items.push_back(
      {.label = is_blocked ? "Unblock" : "Block",
       .action = [=, id = user.id](App& app) { is_blocked ? app::unblock_user(app, id) : app::block_user(app, id); },
       .danger = true});
  return items;
}

void share_profile(App& app, Snowflake user) {
  app.state<profile::UserPopout>() = {};
  profile::close_full_profile(app);
  app.later(wishes::ShareProfile{user});
}

MenuItems items_of(App& app, const User& user, std::optional<Snowflake> guild) {
  const UserProfile* profile = app::find_profile(app, user.id, guild);
  MenuItems first{
      {.label = "View Full Profile", .action = [=](App& app) { profile::open_full_profile(app, user, guild); }}};
  if (!user.bot)
    first.push_back({.label = "Share Profile", .action = [id = user.id](App& app) { share_profile(app, id); }});
  if (!store::is_me(app.store(), user.id) && !user.bot)
    if (auto servers = invite_items(app, user.id, profile); !servers.empty())
      first.push_back({.label = "Invite to Server", .children = std::move(servers)});
  return menu::grouped<app::Action>({
      std::move(first),
      distance_items(app, user),
      {{.label = "Copy User Info", .children = copy_items(user, profile)}},
  });
}

}

void toggle(App& app, const User& user, std::optional<Snowflake> guild, const Rect& button) {
  const popout::Popout place{.id = "user_menu", .side = popout::Side::Right, .opener = button, .width = 168};
  context_menu::toggle(app, place, [=](App& app) { return items_of(app, user, guild); });
}

}
