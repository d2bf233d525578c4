#include "app/people/registry.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "app/account/own_status.h"
#include "backend/commands/registry.h"
#include "backend/link.h"
#include "local/prefs/privacy.h"
#include "store/store.h"

namespace app {
namespace {

using std::chrono::steady_clock;

struct Known {
  events::RegistryUser record;
  uint64_t now = 0;  // by the registry's clock, when it answered
  steady_clock::time_point asked, answered;
};

struct Registry {
  std::unordered_map<Snowflake, Known> users;
  std::vector<Snowflake> wanted;  // in this pass
};

struct Told {
  bool is_sharing = false, is_invisible = false;
};

void ask(App& app) {
  send_command(app.link(), commands::RegistryQuery{std::exchange(app.state<Registry>().wanted, {})});
}

}

std::optional<ClientUser> find_client_user(App& app, Snowflake user) {
  constexpr std::chrono::seconds FRESH{60};
  constexpr int64_t ACTIVE_WITHIN = 661;  // seconds since the client last reported
  // A lookup tells the registry whom the user looks at.
  if (!app.state<prefs::Privacy>().share_talverno || !app.state<Told>().is_sharing) return {};
  auto& registry = app.state<Registry>();
  const auto now = steady_clock::now();
  const auto [entry, is_new] = registry.users.try_emplace(user);
  Known& known = entry->second;
  if (is_new || now - known.asked >= FRESH) {
    known.asked = now;
    if (registry.wanted.empty()) app.later(ask);
    registry.wanted.push_back(user);
  }
  if (!known.record.found) return {};
  const auto passed = std::chrono::duration_cast<std::chrono::seconds>(now - known.answered).count();
  const int64_t silent = int64_t(known.now) + passed - int64_t(known.record.last_seen);
  return ClientUser{int64_t(known.record.since), silent < ACTIVE_WITHIN};
}

void tell_registry(App& app, toolkit::Context&) {
  if (!app.store()->me || app.store()->own_status.empty()) return;  // not known yet: they may be invisible
  auto& told = app.state<Told>();
  const bool is_sharing = app.state<prefs::Privacy>().share_talverno, is_invisible = own_status(app) == "invisible";
  if (is_sharing == told.is_sharing && is_invisible == told.is_invisible) return;
  const bool concerns_it = is_sharing || told.is_sharing;
  told = {is_sharing, is_invisible};
  if (concerns_it) send_command(app.link(), commands::RegistryAnnounce{app.store()->me->id, is_sharing, is_invisible});
}

void registry_answered(App& app, const events::RegistryUsers& event) {
  for (const events::RegistryUser& record : event.users) {
    Known& known = app.state<Registry>().users[record.user];
    known.record = record;
    known.now = event.now;
    known.answered = steady_clock::now();
  }
}

}
