#include "calls/unseen_listeners.h"

#include <algorithm>

#include "app/requests.h"
#include "backend/commands/requests.h"
#include "backend/link.h"
#include "store/store.h"

namespace voice_call {
namespace {

bool is_shown(const store::Store& store, Snowflake channel, Snowflake user) {
  const auto states = store->voice_states.find(user);
  return states != store->voice_states.end() &&
         std::ranges::count(states->second, channel, &store::VoiceState::channel);
}

}

void look_for_unseen_listeners(App& app, VoiceCall& call) {
  constexpr std::chrono::hours LONGEST{1};
  std::map<Snowflake, std::optional<Time>> unseen;
  for (const Snowflake user : call.key_holders) {
    if (is_shown(app.store(), call.channel, user)) continue;
    const auto known = call.unseen.find(user);
    if (known != call.unseen.end()) {
      unseen.insert(*known);
      continue;
    }
    unseen[user] = {};
    const auto caught_up = [user](App& app, auto&&) {
      VoiceCall* call = current(app);
      if (call && call->unseen.contains(user)) call->unseen[user] = Time::clock::now();
    };
    send_command(app.link(), app::commands::CatchUp{app::answer_key(app, caught_up), LONGEST});
  }
  call.unseen = std::move(unseen);
}

// Somebody who has just left still has the keys until the others have agreed on new ones.
std::vector<Snowflake> unseen_listeners(const VoiceCall& call) {
  constexpr std::chrono::seconds PATIENCE{5};
  std::vector<Snowflake> found;
  for (const auto& [user, since] : call.unseen)
    if (since && Time::clock::now() - *since >= PATIENCE) found.push_back(user);
  return found;
}

}
