#include "calls/dispatches.h"

#include <algorithm>

#include "app/changes.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "calls/connection.h"
#include "calls/ringing.h"
#include "store/apply_ready.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace voice_call {
namespace {

using store::AsOf;
using MaybeId = std::optional<Snowflake>;
using MaybeText = std::optional<std::string>;

bool is_in_our_call(App& app, Snowflake user) {
  return is_connected(app) && std::ranges::count(store::voice_members(app.store(), current(app)->channel), user);
}

void for_each_voice_state(json::Reader data, const auto& take) {
  if (!data.enter("voice_states") || data.next() != json::Kind::List) return;
  for (json::Items item(data); item.next();) {
    json::Reader state = data;  // an unreadable one must not end the loop
    take(state);
  }
}

// A list of all voice states in a server or conversation also shows where another device of the account is.
void find_other_device(App& app, const json::Reader& state, const course::Seat& seat) {
  const auto session = state.get<MaybeText>("session_id");
  const bool is_elsewhere = session && *session != app.store()->gateway_session_id;
  if (is_elsewhere && store::is_me(app.store(), state.get<Snowflake>("user_id")))
    own_seat_told(app, {seat, *session, true});
}

}

void voice_state_changed(App& app, json::Reader& data, AsOf as_of) {
  const auto user = data.get<Snowflake>("user_id");
  const bool was_streaming = store::is_streaming(app.store(), user), was_here = is_in_our_call(app, user);
  json::Reader state = data;
  store::apply_voice_state(app.store(), {}, state, as_of);
  if (as_of.is_heard_again()) {
    if (store::is_me(app.store(), user)) own_flags_told(app);
    return;
  }
  if (store::is_streaming(app.store(), user) != was_streaming && (was_here || is_in_our_call(app, user)))
    play_call_cue(app, was_streaming ? audio::SoundCue::StreamEnded : audio::SoundCue::StreamStarted);
  if (store::is_me(app.store(), user))
    own_seat_told(app, {{data.get<MaybeId>("guild_id"), data.get<MaybeId>("channel_id")},
                        data.get<MaybeText>("session_id").value_or("")});
}

void voice_states_changed(App& app, json::Reader& data, AsOf as_of) {
  for_each_voice_state(data, [&](json::Reader& state) { voice_state_changed(app, state, as_of); });
}

void all_told(App& app, json::Reader& data) {
  json::Reader guilds = data;
  app::replace_account(app, [&] { store::apply_ready_supplemental(app.store(), data, AsOf::now()); });
  if (!guilds.enter("guilds") || guilds.next() != json::Kind::List) return;
  for (json::Items item(guilds); item.next();) {
    const auto guild = guilds.get<MaybeId>("id");
    for_each_voice_state(
        guilds, [&](json::Reader& state) { find_other_device(app, state, {guild, state.get<MaybeId>("channel_id")}); });
  }
}

void voice_server_changed(App& app, json::Reader& data) {
  const auto token = data.get<MaybeText>("token"), endpoint = data.get<MaybeText>("endpoint");
  server_named(app, data.get<MaybeId>("guild_id"),
               token && endpoint ? std::optional(course::VoiceServer{*token, *endpoint}) : std::nullopt);
}

void call_changed(App& app, json::Reader& data) {
  const auto channel = data.get<MaybeId>("channel_id");
  if (!channel) return;
  for_each_voice_state(data, [&](json::Reader& state) {
    find_other_device(app, state, {{}, channel});
    store::apply_voice_state(app.store(), {}, state, AsOf::now());
  });
  const auto rung = data.get<std::vector<Snowflake>>("ringing");
  note_rung(app, *channel, rung);
  const bool rings_me = std::ranges::any_of(rung, [&](Snowflake user) { return store::is_me(app.store(), user); });
  log::info(LOG, "call: in {}, ringing {} ({})", channel->value, rung.size(), rings_me ? "including you" : "not you");
}

void call_ended(App& app, json::Reader& data) {
  const auto channel = data.get<MaybeId>("channel_id");
  if (!channel) return;
  log::info(LOG, "call: the call in {} ended", channel->value);
  app.state<Ringing>().calls.erase(*channel);
  app.state<Ringing>().declined.erase(*channel);
  leave_ended_call(app);
}

}
