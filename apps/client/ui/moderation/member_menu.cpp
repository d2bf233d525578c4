#include "ui/moderation/member_menu.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "app/messages/send_message.h"
#include "app/people/friend_changes.h"
#include "app/people/member_roles.h"
#include "app/wishes/settings.h"
#include "base/json/value.h"
#include "base/log.h"
#include "discord/routes/members.h"
#include "store/guilds.h"
#include "store/members.h"
#include "store/permissions.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/colour_math.h"
#include "style/palette.h"
#include "ui/context_menu/context_menu.h"
#include "ui/friends/nickname_dialog.h"
#include "ui/moderation/dialogs.h"
#include "ui/profile/full_profile_host.h"
#include "ui/profile/popout_host.h"
#include "ui/profile/sections/note.h"
#include "ui/server/rights_guard.h"
#include "ui/voice_menu/person_items.h"
#include "ui/widgets/icons.h"

namespace ui::moderation::member_menu {
namespace {

using context_menu::MenuItem, context_menu::MenuItems;
using moderation::Member;

constexpr std::string_view ID = "member_menu";

struct Facts {
  App& app;
  const Member& member;
  const store::Member* record = store::member(app.store(), member.guild, member.user.id);
  Permissions mine = store::guild_permissions(app.store(), member.guild);
  bool is_me = store::is_me(app.store(), member.user.id);
  bool outranks = store::outranks(app.store(), member.guild, member.user.id);
  bool has_left = store::has_left(app.store(), member.guild, member.user.id);  // their messages still lead here

  bool has_role(Snowflake role) const { return record && std::ranges::count(record->roles, role) > 0; }
  std::string with_name(const char* text) const {
    return i18n::translate_format(text, {{"name", display_name(member.user)}});
  }
};

// Loads the member's latest record, but only for users who can moderate them.
void look_up(App& app, const Member& member) {
  const bool moderates = store::guild_permissions(app.store(), member.guild)
                             .has_any({KICK_MEMBERS, BAN_MEMBERS, MANAGE_NICKNAMES, MANAGE_ROLES, MODERATE_MEMBERS});
  if (!moderates || store::is_me(app.store(), member.user.id)) return;
  const bool is_known = !moderation::note_looked_up(app, member.guild, member.user.id);
  if (is_known && !store::has_left(app.store(), member.guild, member.user.id)) return;  // members who left may be back
  app::request(app, routes::member(member.guild, member.user.id),
               [member](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
                 if (answer) return moderation::apply_member(app, member.guild, *answer, as_of);
                 if (answer.error().status == 404)
                   store::remove_member(app.store(), member.guild, member.user.id, as_of);
                 log::debug("talverno::ui::moderation", "member lookup failed: {}", answer.error().text);
               });
}

// The menu also opens in the server settings, which cover the chat.
app::Action in_chat(app::Action action) {
  return [action = std::move(action)](App& app) {
    app::wishes::CloseSettings{}(app);
    action(app);
  };
}

MenuItems meeting(const Facts& facts, Vec2 at) {
  const Member& member = facts.member;
  const Snowflake id = member.user.id;
  MenuItems items{{.label = "Profile",
                   .action = [=](App& app) { profile::toggle_user_popout(app, member.user, member.guild, at); }},
                  voice_menu::mention_item(facts.app, id)};
  items.back().action = in_chat(std::move(items.back().action));
  if (facts.is_me) return items;
  items.push_back({.label = "Message", .action = in_chat([=](App& app) { app::message_user(app, id); })});
  items.push_back({.label = "Add Note", .action = [=](App& app) {
                     profile::open_full_profile(app, member.user, member.guild);
                     profile::write_note(app, id);
                   }});
  if (const char* nickname = friends::nickname_label(facts.app, id))
    items.push_back({.label = nickname, .action = [=](App& app) { friends::edit_nickname(app, id); }});
  return items;
}

MenuItems naming(const Facts& facts) {
  const Member& member = facts.member;
  const Snowflake id = member.user.id;
  MenuItems items;
  if (facts.is_me ? facts.mine.has_any({CHANGE_NICKNAME, MANAGE_NICKNAMES})
                  : facts.mine.has(MANAGE_NICKNAMES) && facts.outranks && !facts.has_left)
    items.push_back(
        {.label = "Change Nickname", .action = [=](App& app) { moderation::ask_for_nickname(app, member); }});
  if (facts.is_me) return items;
  if (store::relationship_type(facts.app.store(), id) == RelationshipType::Blocked)
    items.push_back({.label = "Unblock", .action = [=](App& app) { app::unblock_user(app, id); }});
  else
    items.push_back({.label = "Block", .action = [=](App& app) { app::block_user(app, id); }});
  return items;
}

void give_role(App& app, const Member& member, Snowflake role, bool give) {
  const Snowflake guild = member.guild, user = member.user.id;
  const auto again = [=](App& app) { give_role(app, member, role, give); };
  const auto checked =
      server::check_rights(app, store::change_of_member_role(app.store(), guild, user, role, give), again);
  if (checked)
    app::set_member_role(app, {guild, user, role, give}, *checked,
                         give ? "Couldn't give that role: {e}" : "Couldn't remove that role: {e}");
}

MenuItems roles(const Facts& facts) {
  const Guild* guild = store::guild(facts.app.store(), facts.member.guild);
  if (!guild || !facts.mine.has(MANAGE_ROLES) || facts.has_left) return {};
  std::vector<const Role*> sorted;
  for (const Role& role : guild->roles)
    if (role.id != guild->id) sorted.push_back(&role);
  std::ranges::sort(sorted, {}, [](const Role* role) { return std::pair(-int64_t(role->position), role->id); });

  MenuItem list{.label = "Roles"};
  for (const Role* role : sorted) {
    const bool has = facts.has_role(role->id);
    const Colour dot =
        role->color ? colour_math::opaque(colour_math::channels_of(role->color)) : palette::current().text_muted;
    const auto flip = [member = facts.member, id = role->id, has](App& app) { give_role(app, member, id, !has); };
    const bool is_mine_to_give = !role->managed && store::outranks_role(facts.app.store(), guild->id, *role);
    list.children.push_back(voice_menu::check_item(
        facts.app, {.label = role->name, .on = has, .flip = flip, .enabled = is_mine_to_give, .dot = dot}));
  }
  if (list.children.empty()) return {};
  return {std::move(list)};
}

std::optional<Snowflake> voice_channel(const Facts& facts) {
  return store::voice_channel_of(facts.app.store(), facts.member.guild, facts.member.user.id);
}

MenuItems listening(const Facts& facts) {
  if (!voice_channel(facts)) return {};
  return voice_menu::listening_items(facts.app, facts.member.user.id);
}

MenuItems voice(const Facts& facts) {
  const auto channel = voice_channel(facts);
  if (!channel) return {};
  return voice_menu::moderating_items(facts.app, facts.member.user.id, *channel);
}

bool is_administrator(const Facts& facts) {
  const auto administers = [&](Snowflake id) {
    const Role* role = store::role(facts.app.store(), facts.member.guild, id);
    return role && role->permissions.has(ADMINISTRATOR);
  };
  return facts.record && std::ranges::any_of(facts.record->roles, administers);
}

void end_timeout(App& app, const Member& member) {
  moderation::edit_member(app, member.guild, routes::end_timeout(member.guild, member.user.id),
                          "Couldn't remove the timeout: {e}",
                          i18n::translate_format("Removed timeout from {name}", {{"name", display_name(member.user)}}));
}

MenuItems removal(const Facts& facts) {
  const Member& member = facts.member;
  if (!facts.outranks) return {};
  MenuItems items;
  if (facts.mine.has(MODERATE_MEMBERS) && !is_administrator(facts) && !facts.has_left) {
    if (store::is_timed_out(facts.app.store(), member.guild, member.user.id))
      items.push_back({.label = facts.with_name("Remove timeout from {name}"),
                       .action = [=](App& app) { end_timeout(app, member); },
                       .danger = true});
    else
      items.push_back({.label = facts.with_name("Timeout {name}"),
                       .action = [=](App& app) { moderation::ask_to_time_out(app, member); },
                       .danger = true});
  }
  if (facts.mine.has(KICK_MEMBERS) && !facts.has_left)
    items.push_back({.label = facts.with_name("Kick {name}"),
                     .action = [=](App& app) { moderation::ask_to_kick(app, member); },
                     .danger = true});
  if (facts.mine.has(BAN_MEMBERS) && !member.user.bot)
    items.push_back({.label = facts.with_name("Ban {name}"),
                     .action = [=](App& app) { moderation::ask_to_ban(app, member); },
                     .danger = true});
  return items;
}

MenuItems items_of(App& app, const Member& member, Vec2 at) {
  if (!store::guild(app.store(), member.guild)) return {};
  const Facts facts{app, member};
  return menu::grouped<app::Action>(
      {meeting(facts, at),
       listening(facts),
       naming(facts),
       roles(facts),
       voice(facts),
       removal(facts),
       {context_menu::copy_item("Copy User ID", to_string(member.user.id), icons::COPY_ID)}});
}

}

void open(App& app, const Member& member, Vec2 at) {
  look_up(app, member);
  app.state<profile::UserPopout>() = {};
  context_menu::open(app, {.id = ID, .at = at, .width = 222}, [=](App& app) { return items_of(app, member, at); });
}

bool is_open(App& app) {
  return context_menu::is_open(app, ID);
}

}
