#include "app/people/member_roles.h"

#include <algorithm>

#include "app/changes.h"
#include "app/people/profiles.h"
#include "discord/routes/members.h"
#include "discord/routes/profiles.h"
#include "store/members.h"

namespace app {
namespace {

MemberRole put(App& app, MemberRole wanted, AsOf as_of) {
  MemberRole before = wanted;
  if (const store::Member* known = store::member(app.store(), wanted.guild, wanted.user))
    before.has = std::ranges::count(known->roles, wanted.role) > 0;
  else if (const auto* profile = find_loaded(app, routes::user_profile(wanted.user, wanted.guild)))
    before.has = profile->guild_member && std::ranges::count(profile->guild_member->roles, wanted.role) > 0;
  store::set_member_role(app.store(), wanted.guild, wanted.user, wanted.role, wanted.has, as_of);
  set_profile_role(app, wanted.guild, wanted.user, wanted.role, wanted.has);
  return before;
}

}

void set_member_role(App& app, MemberRole wanted, routes::CheckedRights checked, const char* failure) {
  change(app, routes::set_member_role(wanted.guild, wanted.user, wanted.role, wanted.has, checked), wanted, put,
         failure);
}

}
