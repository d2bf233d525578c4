#include "app/people/profiles.h"

#include <map>

#include "app/pointer_rest.h"
#include "backend/commands/relationships.h"
#include "backend/link.h"
#include "base/log.h"
#include "store/users.h"
#include "toolkit/context.h"

namespace app {
namespace {

struct Asked {
  std::optional<Result<UserProfile>> answer;
  bool again = false;
  double fresh_until = 0;  // these two in seconds of the toolkit's clock
  uint64_t used_in_pass = 0;
  double used_at = 0;

  // What was there stays when it can't be fetched anew.
  void take(Result<UserProfile>&& fetched) {
    if (fetched || !answer || has_error()) answer = std::move(fetched);
  }
  bool has_error() const { return answer && !*answer; }
  bool is_on_screen(App& app) const { return app.ctx().frame_nr() <= used_in_pass + 1; }
  void use(App& app) {
    used_in_pass = app.ctx().frame_nr();
    used_at = app.ctx().input().time;
  }
};

struct Profiles {
  std::map<std::pair<Snowflake, std::optional<Snowflake>>, Asked> of_users;
};

constexpr double KEPT_FOR = 5 * 60;

void drop_unused(App& app) {
  std::erase_if(app.state<Profiles>().of_users, [&](const auto& entry) {
    return app.ctx().input().time - entry.second.used_at > KEPT_FOR && !entry.second.is_on_screen(app);
  });
}

}

// Asks when the profile was never asked for, is wanted anew, or is shown again after an error. One that has changed, or
// is looked at for long, is asked for anew, and shows until the answer is there.
base::Loaded<UserProfile> load_profile(App& app, Snowflake user, std::optional<Snowflake> guild) {
  auto& known = app.state<Profiles>().of_users;
  if (!known.contains({user, guild})) drop_unused(app);
  const auto [entry, is_new] = known.try_emplace({user, guild});
  Asked& asked = entry->second;
  const double now = app.ctx().input().time;
  if (is_new || asked.again || (asked.has_error() && !asked.is_on_screen(app))) {
    asked = {.fresh_until = now + KEPT_FOR};
    send_command(app.link(), commands::FetchProfile{user, guild});
  } else if (asked.answer && now > asked.fresh_until) {
    asked.fresh_until = now + KEPT_FOR;
    send_command(app.link(), commands::FetchProfile{user, guild});
  }
  asked.use(app);
  base::Loaded<UserProfile> loaded = base::loaded(asked.answer);
  loaded.again = &asked.again;
  return loaded;
}

void prefetch_profile(App& app, Snowflake user, std::optional<Snowflake> guild) {
  if (comes_to_rest_on(app, toolkit::Id::of("profile", user, guild))) load_profile(app, user, guild);
}

const UserProfile* find_profile(App& app, Snowflake user, std::optional<Snowflake> guild) {
  auto& known = app.state<Profiles>().of_users;
  const auto loaded = [&](const auto& entry) -> const UserProfile* {
    const auto& answer = entry->second.answer;
    if (!answer || !*answer) return nullptr;
    entry->second.use(app);
    return &**answer;
  };
  for (const std::optional<Snowflake>& place : {guild, std::optional<Snowflake>()}) {
    const auto found = known.find({user, place});
    if (const UserProfile* profile = found == known.end() ? nullptr : loaded(found)) return profile;
  }
  for (auto entry = known.lower_bound({user, std::nullopt}); entry != known.end() && entry->first.first == user;
       ++entry)
    if (const UserProfile* profile = loaded(entry)) return profile;
  return nullptr;
}

void edit_profiles(App& app, Snowflake user, const std::function<void(UserProfile&)>& edit) {
  for (auto& [key, asked] : app.state<Profiles>().of_users)
    if (key.first == user && asked.answer && *asked.answer) edit(**asked.answer);
}

void set_profile_role(App& app, Snowflake guild, Snowflake user, Snowflake role, bool has) {
  auto& known = app.state<Profiles>().of_users;
  const auto found = known.find({user, guild});
  if (found == known.end()) return;
  auto& answer = found->second.answer;
  if (!answer || !*answer || !(*answer)->guild_member) return;
  auto& roles = (*answer)->guild_member->roles;
  std::erase(roles, role);
  if (has) roles.push_back(role);
}

void profile_changed(App& app, Snowflake user) {
  auto& known = app.state<Profiles>().of_users;
  for (auto entry = known.lower_bound({user, std::nullopt}); entry != known.end() && entry->first.first == user;
       ++entry)
    entry->second.fresh_until = 0;
}

void forget_profile(App& app, Snowflake user, Snowflake guild) {
  app.state<Profiles>().of_users.erase({user, guild});
}

void forget_profile_errors(App& app) {
  for (auto& [key, asked] : app.state<Profiles>().of_users) asked.again = asked.again || asked.has_error();
}

void profile_loaded(App& app, events::ProfileLoaded&& event) {
  if (event.profile && store::is_me(app.store(), event.user)) {
    const auto colours = theme_colors(*event.profile);
    log::info("talverno::app", "profile: own theme colours {} (server profile: {})",
              colours ? fmt::format("#{:06x} and #{:06x}", colours->first, colours->second) : "none",
              event.guild.has_value());
  }
  app.state<Profiles>().of_users[{event.user, event.guild}].take(std::move(event.profile));
}

}
