#include "app/people/profiles.h"

#include "app/pages.h"
#include "app/pointer_rest.h"
#include "discord/routes/profiles.h"
#include "store/users.h"
#include "toolkit/context.h"

namespace app {
namespace {

// The gateway doesn't report new names or pictures of people without a common server.
ApiResult<UserProfile> take_profile(App& app, UserProfile&& profile, AsOf as_of) {
  if (store::user(app.store(), profile.user.id)) store::meet_user(app.store(), profile.user, as_of);
  return std::move(profile);
}

}

// A profile that stays open is loaded anew every five minutes.
Loaded<UserProfile> load_profile(App& app, Snowflake user, std::optional<Snowflake> guild, uint32_t opening) {
  constexpr double FRESH_FOR = 5 * 60;
  const uint64_t version = uint64_t(app.ctx().input().time / FRESH_FOR) | uint64_t(opening) << 32;
  return load(app, routes::user_profile(user, guild), take_profile, version);
}

void prefetch_profile(App& app, Snowflake user, std::optional<Snowflake> guild) {
  if (comes_to_rest_on(app, toolkit::Id::of("profile", user, guild)) &&
      !was_refused(app, routes::user_profile(user, {})))
    load_profile(app, user, guild);
}

const UserProfile* find_profile(App& app, Snowflake user, std::optional<Snowflake> guild) {
  for (const std::optional<Snowflake>& place : {guild, std::optional<Snowflake>()})
    if (const UserProfile* profile = find_loaded(app, routes::user_profile(user, place))) return profile;
  const auto all = all_loaded(app, routes::user_profile(user, {}));
  return all.empty() ? nullptr : all.front();
}

void edit_profiles(App& app, Snowflake user, const std::function<void(UserProfile&)>& edit) {
  for (UserProfile* profile : all_loaded(app, routes::user_profile(user, {}))) edit(*profile);
}

void set_profile_role(App& app, Snowflake guild, Snowflake user, Snowflake role, bool has) {
  UserProfile* profile = find_loaded(app, routes::user_profile(user, guild));
  if (!profile || !profile->guild_member) return;
  auto& roles = profile->guild_member->roles;
  std::erase(roles, role);
  if (has) roles.push_back(role);
}

void profile_changed(App& app, Snowflake user) {
  reload(app, routes::user_profile(user, {}));
}

void forget_profile(App& app, Snowflake user) {
  forget(app, routes::user_profile(user, {}));
}

}
