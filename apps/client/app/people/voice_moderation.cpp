#include "app/people/voice_moderation.h"

#include "app/changes.h"
#include "discord/routes/members.h"

namespace app {
namespace {

using store::Imposed;

struct Imposition {
  Snowflake guild, user;
  Imposed what;
  bool on;
};

Imposition put(App& app, Imposition wanted, AsOf as_of) {
  Imposition before = wanted;
  if (const auto channel = store::voice_channel_of(app.store(), wanted.guild, wanted.user)) {
    const store::VoiceFlags flags = store::voice_state_flags(app.store(), *channel, wanted.user);
    before.on = wanted.what == Imposed::Mute ? flags.server_muted : flags.server_deafened;
  }
  store::impose(app.store(), wanted.guild, wanted.user, wanted.what, wanted.on, as_of);
  return before;
}

}

void impose(App& app, Snowflake guild, Snowflake user, Imposed what, bool on) {
  const Imposition wanted{guild, user, what, on};
  if (what == Imposed::Mute)
    change(app, routes::set_server_mute(guild, user, on), wanted, put, "Couldn't change their server mute: {e}");
  else
    change(app, routes::set_server_deafen(guild, user, on), wanted, put, "Couldn't change their server deafen: {e}");
}

}
