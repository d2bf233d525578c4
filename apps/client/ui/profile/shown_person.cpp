#include "ui/profile/shown_person.h"

#include "app/people/profiles.h"
#include "store/members.h"
#include "store/users.h"

namespace ui::profile {

std::string_view ShownPerson::name() const {
  return member && !member->nick.empty() ? std::string_view(member->nick) : display_name(user);
}

ShownPerson look_up(App& app, const User& user, std::optional<Snowflake> guild, Surface surface) {
  const auto asked = app::load_profile(app, user.id, guild);
  const UserProfile* profile = app::find_profile(app, user.id, guild);
  ShownPerson shown{.surface = surface,
                    .user = profile && !profile->user.username.empty() ? profile->user : user,
                    .guild = guild,
                    .profile = profile,
                    .error = asked.error,
                    .theme = theme_of(profile),
                    .is_me = store::is_me(app.store(), user.id)};
  // The profile may lack details that came with the list or message that was clicked.
  if (!shown.user.avatar_decoration_data) shown.user.avatar_decoration_data = user.avatar_decoration_data;
  if (!shown.user.primary_guild) shown.user.primary_guild = user.primary_guild;
  if (shown.is_me) {  // the tag may have changed since
    shown.user.primary_guild = app.store()->me->primary_guild;
    shown.user.clan = app.store()->me->clan;
  }
  if (asked && asked->guild_member) shown.member = &*asked->guild_member;

  if (shown.member && shown.member->display_name_styles) {
    shown.user.display_name_styles = shown.member->display_name_styles;
  } else if (const store::Member* member = store::member(app.store(), guild, user.id);
             member && member->display_name_styles) {
    shown.user.display_name_styles = member->display_name_styles;
  }
  shown.colours = palette_on(shown.theme);
  const bool is_app_card = surface == Surface::Full && shown.user.bot;
  const auto& plain = palette::current();
  shown.behind = shown.theme ? shown.theme->top : is_app_card ? plain.bg_secondary_alt : plain.bg_window;
  return shown;
}

}
