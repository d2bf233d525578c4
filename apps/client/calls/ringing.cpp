#include "calls/ringing.h"

#include <algorithm>

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "app/requests.h"
#include "app/sounds.h"
#include "app/toasts.h"
#include "base/log.h"
#include "calls/camera.h"
#include "calls/connection.h"
#include "discord/routes/calls.h"
#include "local/prefs/voice.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "toolkit/context.h"
#include "toolkit/covering.h"

namespace voice_call {
namespace {

namespace routes = discord::routes;
using audio::SoundCue, discord::http::ApiResult;

void call_checked(App& app, Snowflake channel, const ApiResult<json::Value>& answer) {
  auto& started = app.state<Ringing>().started;
  if (call_asked_for(app) != channel) return;
  started.reset();
  if (app::failed(app, answer, "You can't call this person: {e}"))
    return log::warn(LOG, "call: Discord refused the call in {}: {}", channel.value, answer.error().text);
  const bool is_ringable = (*answer)["ringable"].truth();
  log::info(LOG, "call: {} ringable: {}", channel.value, is_ringable);
  join_voice(app, channel);
  if (is_ringable) started = {channel, StartedCall::Joining};
}

bool has_company(App& app, Snowflake channel) {
  return std::ranges::any_of(store::voice_members(app.store(), channel),
                             [&](Snowflake user) { return !store::is_me(app.store(), user); });
}

void ring_others(App& app, Snowflake channel) {
  log::info(LOG, "call: ringing the others in {}", channel.value);
  app::request(app, routes::ring_everybody(channel), [channel](App& app, const ApiResult<void>& answer) {
    if (!app::failed(app, answer, "Couldn't ring: {e}")) return;
    log::warn(LOG, "call: ringing failed: {}", answer.error().text);
    if (is_calling(app, channel)) drop_started_call(app);
  });
}

void follow_started_call(App& app) {
  auto& ringing = app.state<Ringing>();
  auto& started = ringing.started;
  if (!started) return;
  if (started->step == StartedCall::Asking) {
    if (ringing.calls.contains(started->channel)) join_voice(app, started->channel);  // the others were faster
    return;
  }
  if (!is_in(app, started->channel)) return started.reset();
  if (started->step == StartedCall::Ringing) {
    if (has_company(app, started->channel)) started.reset();
  } else if (is_connected(app)) {
    started->step = StartedCall::Ringing;
    ring_others(app, started->channel);
  }
}

// Once the call in its channel is connected, unless there will be no such call.
void turn_on_awaited_camera(App& app) {
  auto& awaited = app.state<Ringing>().camera_after_connect;
  if (!awaited || awaited == call_asked_for(app) || (is_in(app, *awaited) && !is_connected(app))) return;
  if (is_in(app, *awaited) && !camera::is_on(app)) camera::toggle_camera(app);
  awaited.reset();
}

std::optional<SoundCue> ring_cue(App& app) {
  if (incoming_ring(app)) return SoundCue::CallRinging;
  const VoiceCall* call = current(app);
  const bool waits_alone = call && !users_being_rung(app, call->channel).empty() &&
                           store::voice_members(app.store(), call->channel).size() < 2;
  return waits_alone ? std::optional(SoundCue::CallCalling) : std::nullopt;
}

}

void start_call(App& app, Snowflake channel) {
  auto& ringing = app.state<Ringing>();
  if (call_asked_for(app) == channel) return;
  ringing.declined.erase(channel);
  const bool is_running = ringing.calls.contains(channel) || !store::voice_members(app.store(), channel).empty();
  if (is_running || is_in(app, channel) || app.state<app::Session>().demo) return join_voice(app, channel);

  log::info(LOG, "call: asking Discord whether {} can be rung", channel.value);
  ringing.started = {channel};
  app::request(app, routes::call_check(channel),
               [channel](App& app, const ApiResult<json::Value>& answer) { call_checked(app, channel, answer); });
}

void start_video_call(App& app, Snowflake channel) {
  start_call(app, channel);
  app.state<Ringing>().camera_after_connect = channel;
}

void drop_started_call(App& app) {
  app.state<Ringing>().started.reset();
}

std::optional<Snowflake> call_asked_for(App& app) {
  const auto& started = app.state<Ringing>().started;
  return started && started->step == StartedCall::Asking ? std::optional(started->channel) : std::nullopt;
}

bool is_calling(App& app, Snowflake channel) {
  const auto& started = app.state<Ringing>().started;
  return started && started->channel == channel;
}

void ring_again_on_return(App& app) {
  if (auto& started = app.state<Ringing>().started; started && started->step == StartedCall::Ringing)
    started->step = StartedCall::Joining;
}

void note_rung(App& app, Snowflake channel, std::vector<Snowflake> users) {
  auto& rung = app.state<Ringing>().calls[channel];
  const bool have_declined = !rung.empty() && users.empty();
  rung = std::move(users);
  if (have_declined && is_calling(app, channel)) drop_started_call(app);
}

std::optional<Snowflake> incoming_ring(App& app) {
  const auto& me = app.store()->me;
  const auto& ringing = app.state<Ringing>();
  for (const auto& [channel, rung] : ringing.calls)
    if (me && std::ranges::count(users_being_rung(app, channel), me->id) && !is_in(app, channel) &&
        !ringing.declined.contains(channel))
      return channel;
  return {};
}

std::span<const Snowflake> users_being_rung(App& app, Snowflake channel) {
  const auto& calls = app.state<Ringing>().calls;
  const auto found = calls.find(channel);
  const bool may_have_ended = app.state<Current>().course.gateway.is_away;
  return found == calls.end() || may_have_ended ? std::span<const Snowflake>() : found->second;
}

void accept_call(App& app, Snowflake channel) {
  // The card also rings above the form for another account, where nobody could mute or hang up.
  if (app.state<app::LoginScreen>().adds_account) app::return_to_account(app);
  app.state<Ringing>().declined.erase(channel);
  join_voice(app, channel);
  show_call(app);
  toolkit::click_beside(app.ctx());
}

void decline_call(App& app, Snowflake channel) {
  log::info(LOG, "call: declining the call in {}", channel.value);
  app.state<Ringing>().declined.insert(channel);
  app::request(app, routes::stop_ringing_me(channel), [](App&, const ApiResult<void>& answer) {
    if (!answer) log::warn(LOG, "call: declining failed: {}", answer.error().text);
  });
}

void leave_ended_call(App& app) {
  const VoiceCall* call = current(app);
  if (!call || !call->was_running || call->first_connected_at || app.state<Ringing>().calls.contains(call->channel))
    return;
  go_back(app);
  app::toast(app, "The call ended before you joined it.");
}

void update_ringing(App& app, toolkit::Context&) {
  follow_started_call(app);
  turn_on_awaited_camera(app);
  const auto& wanted = app.state<prefs::VoicePrefs>();
  app::set_looping_cue(app, wanted.sounds ? ring_cue(app) : std::nullopt, wanted.output_volume / 100);
}

}
