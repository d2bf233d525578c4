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
  const bool is_ringable = (*answer)["ringable"].boolean();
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
    if (is_calling(app, channel)) stop_calling(app);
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
  if (current(app)->is_rejoining) {
    started->step = StartedCall::Joining;  // a call that everybody has left ends, and its ringing with it
  } else if (started->step == StartedCall::Ringing) {
    if (has_company(app, started->channel)) started.reset();
  } else if (is_connected(app)) {
    started->step = StartedCall::Ringing;
    ring_others(app, started->channel);
  }
}

// Turns on a video call's camera once the call is connected. Forgets about it if there will be no such call.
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

void accept_call(App& app, Snowflake channel) {
  // The card of an incoming call also shows above the form that adds an account, where nobody could mute or hang up.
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

void note_rung(App& app, Snowflake channel, std::vector<Snowflake> users) {
  auto& rung = app.state<Ringing>().calls[channel];
  const bool have_declined = !rung.empty() && users.empty();
  rung = std::move(users);
  if (have_declined && is_calling(app, channel)) stop_calling(app);
}

void update_ringing(App& app, toolkit::Context&) {
  follow_started_call(app);
  turn_on_awaited_camera(app);
  const auto& wanted = app.state<prefs::VoicePrefs>();
  app::set_looping_cue(app, wanted.sounds ? ring_cue(app) : std::nullopt, wanted.output_volume / 100);
}

}
