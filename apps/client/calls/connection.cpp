#include "calls/connection.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/lost_places.h"
#include "app/pages.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/voice.h"
#include "backend/events/voice.h"
#include "backend/link.h"
#include "base/log.h"
#include "calls/camera.h"
#include "calls/entry.h"
#include "calls/golive/streams.h"
#include "calls/last_call.h"
#include "calls/preferences.h"
#include "calls/unseen_listeners.h"
#include "local/prefs/notifications.h"
#include "platform/sleep_lock.h"
#include "services/presence/activity_clock.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "toolkit/context.h"
#include "toolkit/groups.h"
#include "voice/call/controls.h"

namespace voice_call {
namespace {

using namespace std::chrono_literals;
namespace commands = app::commands;
using audio::SoundCue, i18n::translate, i18n::translate_format;

constexpr size_t MOST_PEOPLE_FOR_CUES = 25;

int64_t ms_since_join(const VoiceCall& call) {
  return (Time::clock::now() - call.joined_at) / 1ms;
}

// While the gateway is away, nobody hears what is sent.
bool is_gateway_away(App& app) {
  const app::Connection connection = app.state<app::Session>().connection;
  return connection == app::Connection::Connecting || connection == app::Connection::Disconnected;
}

// The seat is uncertain while the gateway has yet to say whether the user was moved or thrown out.
bool is_seat_certain(App& app) {
  return !is_gateway_away(app) && !std::holds_alternative<course::SentAway>(app.state<Current>().course.line);
}

// From now on, the engine's reports of this connection are ignored.
void forget_connection(VoiceCall& call) {
  call.attempt = 0;
  call.connected = call.is_cut_off = false;
  call.speaking.clear();
  call.key_holders.clear();
}

// Ends the call on this side, with camera and streams. The service isn't told.
void drop_call(App& app) {
  if (!current(app)) return;
  golive::stop_all_streams(app);
  camera::end_with_call(app);
  send_command(app.link(), commands::StopVoiceCall{});
  app.state<Current>().call.reset();
  voice::controls().lacks_microphone = voice::controls().lacks_speaker = false;
  prefs::apply_voice(app);  // the push-to-talk key needs no more polling
}

// The notice stays until it is closed or the next call begins: a user who is thrown out may be looking elsewhere.
constexpr auto END_OF_CALL = toolkit::Id::of("end_of_call");
void tell_of_end(App& app, i18n::Caption why) {
  app::toast_until_closed(app, std::move(why), END_OF_CALL);
}

struct LastEvent {
  std::chrono::system_clock::time_point at;
};

void feed(App&, const course::Event&);

// People who came to listen must not be heard without knowing it: they unmute themselves.
void follow_right_to_speak(App& app, bool may_speak) {
  if (!may_speak) return app::toast(app, "You can listen here, but not speak.");
  const auto& self = app.state<prefs::SelfVoice>();
  const bool waits_for_key = voice::controls().transmit != voice::TransmitMode::VoiceActivity;
  if (!self.self_mute && !self.self_deaf && !waits_for_key) toggle_mute(app);
  app::toast(app, self.self_mute || self.self_deaf ? "You can speak here now. Your microphone is still muted."
                                                   : "You can speak here now.");
}

// Passes what moderators have changed, such as a mute, on to the user and the engine.
void follow_voice_state(App& app, VoiceCall& call) {
  const store::VoiceFlags flags = own_voice_flags(app), before = std::exchange(call.heeded, flags);
  const auto& self = app.state<prefs::SelfVoice>();
  if (flags.may_only_listen != before.may_only_listen)
    follow_right_to_speak(app, !flags.may_only_listen);
  else if (flags.server_imposed != before.server_imposed)  // also set while the server deafens
    app::toast(app, flags.server_imposed ? "The server has muted you. The others can't hear you."
                    : self.self_mute || self.self_deaf
                        ? "The server no longer mutes you, but you've still muted yourself."
                        : "The server no longer mutes you. Your microphone is on.");
  send_command(app.link(), commands::FollowVoiceState{call.channel, flags.server_imposed, flags.server_deafened,
                                                      is_seat_certain(app)});
  if (before.server_deafened != flags.server_deafened)
    app::toast(app, flags.server_deafened ? "The server has deafened you. You can't hear the others."
                    : self.self_deaf      ? "The server no longer deafens you, but you've still deafened yourself."
                                          : "The server no longer deafens you. You hear the others.");
}

bool sits_in_call(App& app) {
  return current(app) && course::has_wanted_seat(app.state<Current>().course);
}

// The seat that the user really has: the old one until a new channel has let them in.
std::optional<course::Seat> entered_seat(const VoiceCall* call) {
  if (!call) return {};
  return call->first_connected_at ? course::Seat{call->guild, call->channel} : call->left;
}

// Replaces the current call, if there is one.
void begin_call(App& app, std::optional<Snowflake> guild, Snowflake channel) {
  // If the gateway has just changed, that may end the last call. It must not end the new one.
  feed(app, course::event::TimePassed{});
  auto left = entered_seat(current(app));
  if (left && left->channel == channel) left.reset();
  drop_call(app);  // the service isn't told: the new seat replaces the old one
  app::close_toast(app, END_OF_CALL);
  app.state<Current>().call.emplace(VoiceCall{.guild = guild,
                                              .channel = channel,
                                              .was_running = app.state<Ringing>().calls.contains(channel),
                                              .joined_at = Time::clock::now(),
                                              .left = left,
                                              .sleep_lock = sleep_lock::hold(translate("Voice Connected"))});
  prefs::apply_voice(app);
  feed(app, course::event::Join{{guild, channel}});
}

// Goes back from a call that can't be joined to the one that was left for it, if that is still running.
void return_to_left_call(App& app) {
  const auto left = current(app)->left;
  const bool has_ended = left && !left->guild && !app.state<Ringing>().calls.contains(*left->channel);
  if (!left || has_ended || why_no_entry(app.store(), left->guild, *left->channel)) return leave_voice(app);
  feed(app, course::event::Leave{});  // the service names a voice server only after a new join
  begin_call(app, left->guild, *left->channel);
}

// The service doesn't answer a join that isn't allowed. So the call ends here, and the user is told why.
bool ends_without_entry(App& app, const course::Seat& seat) {
  const char* why = seat.channel ? why_no_entry(app.store(), seat.guild, *seat.channel) : nullptr;
  if (!why) return false;
  app::toast_error(app, translate_format("Couldn't join voice: {why}", {{"why", translate(why)}}));
  return_to_left_call(app);
  return true;
}

// Carries out what the state machine in course.h decides.
struct CarryOut {
  App& app;

  void operator()(const course::action::Ask& ask) const {
    if (ends_without_entry(app, ask.seat)) return;
    const VoiceCall* call = current(app);
    if (call && call->is_rejoining && ask.seat.channel) log::info(LOG, "voice: rejoining ({})", call->trouble);
    const auto [mute, deaf] = app.state<prefs::SelfVoice>();
    send_command(app.link(), commands::UpdateVoiceState{ask.seat.guild, ask.seat.channel, mute || deaf, deaf});
  }

  void operator()(const course::action::Connect& start) const {
    VoiceCall& call = *current(app);
    forget_connection(call);
    call.attempt = start.attempt;
    call.server = voice_server_label(start.server.endpoint);
    log::info(LOG, "voice: connecting to {} (call {}, {} ms after the join)", call.server, call.attempt,
              ms_since_join(call));
    call.joined_at = Time::clock::now();
    send_command(app.link(), commands::StartVoiceCall{.session_id = app.store()->gateway_session_id,
                                                      .token = start.server.token,
                                                      .endpoint = start.server.endpoint,
                                                      .attempt = call.attempt,
                                                      .user = app.store()->me->id,
                                                      .server = call.guild.value_or(call.channel),
                                                      .channel = call.channel,
                                                      .redraw = golive::picture_redraw(app)});
  }

  void operator()(const course::action::Disconnect&) const {
    VoiceCall& call = *current(app);
    forget_connection(call);
    call.is_rejoining = true;
    const course::State& course = app.state<Current>().course;
    if (const auto* pause = std::get_if<course::Pause>(&course.line)) {
      call.trouble = pause->reason;
      const auto wait = std::chrono::ceil<std::chrono::seconds>(pause->until - Time::clock::now());
      log::info(LOG, "voice: rejoin {} in {}s: {}", course.wish->failures, wait.count(), call.trouble);
    }
    send_command(app.link(), commands::StopVoiceCall{});
    const auto& streams = app.state<golive::Streams>();
    if (streams.own || !streams.watched.empty()) app::toast(app, "Voice reconnecting: the stream stopped.");
    golive::stop_all_streams(app);
  }

  void operator()(const course::action::CheckGateway&) const { send_command(app.link(), commands::CheckGateway{}); }

  void operator()(const course::action::HearAll& ask) const {
    const auto heard = [question = ask.question](App& app, auto&&) {
      leave_ended_call(app);  // a new session of the gateway reports only calls that still run
      feed(app, course::event::AllHeard{question});
    };
    send_command(app.link(), commands::CatchUp{app::answer_key(app, heard), ask.longest});
  }

  void operator()(const course::action::KeepSeat&) const { follow_voice_state(app, *current(app)); }

  void operator()(const course::action::FollowMove& move) const {
    VoiceCall& call = *current(app);
    log::info(LOG, "voice: moved from channel {} to {}", call.channel.value, move.channel.value);
    call.moved_from = std::exchange(call.channel, move.channel);
    follow_voice_state(app, call);  // before turning off the camera, which also sends the channel
    if (call.first_connected_at) play_call_cue(app, SoundCue::UserMoved);
    // Streams and camera were meant for the people in the old channel.
    golive::stop_all_streams(app);
    const bool had_camera = camera::is_on(app);
    camera::turn_off(app);
    const auto name = store::channel_name(app.store(), call.channel);
    app::toast(app, translate_format(had_camera ? "You were moved to {channel}. Your camera is off."
                                                : "You were moved to {channel}.",
                                     {{"channel", name}}));
  }

  void operator()(const course::action::End& end) const {
    const Snowflake channel = current(app)->channel;
    log::info(LOG, "voice: the call in channel {} ended ({})", channel.value, end.reason);
    drop_call(app);
    switch (end.why) {
    case course::action::End::Removed:
      play_call_cue(app, SoundCue::Disconnect);
      // If the channel itself is gone, app/lost_places.h says so.
      return app.later([=](App& app) {
        if (!current(app) && store::channel(app.store(), channel)) tell_of_end(app, "Voice Disconnected");
      });
    case course::action::End::JoinedElsewhere:
      return app::toast(app, "You joined voice on another device.");
    case course::action::End::SentAway:
      tell_of_end(app, translate_format("Voice disconnected: {r}", {{"r", end.reason}}));
      return play_call_cue(app, SoundCue::Disconnect);
    case course::action::End::Slept:
      offer_call_before_sleep(app);
      return play_call_cue(app, SoundCue::Disconnect);
    case course::action::End::GaveUp:
      app::toast_error(
          app, translate_format("Couldn't reconnect to voice: {why}", {{"why", translate(end.reason.c_str())}}));
      return play_call_cue(app, SoundCue::Disconnect);
    }
  }
};

void take(App& app, const course::Event& event) {
  auto& course = app.state<Current>().course;
  const Time now = Time::clock::now();
  course::Step step = course::next(std::move(course), event, now);
  course = std::move(step.state);
  if (step.wake_at) app.ctx().request_redraw_after(std::chrono::duration<double>(*step.wake_at - now).count());
  for (const course::Action& action : step.actions) std::visit(CarryOut{app}, action);
}

// The course first learns how the gateway is now, and whether the computer has slept. During a call there is an event
// every second, so a longer gap on the wall clock was a sleep. The course's own clock stops meanwhile.
void feed(App& app, const course::Event& event) {
  const auto now = std::chrono::system_clock::now();
  if (now - std::exchange(app.state<LastEvent>().at, now) > 1min) take(app, course::event::Woken{});
  const course::Gateway gateway{.is_away = is_gateway_away(app),
                                .returns = app::gateway_returns(app),
                                .session = app.store()->gateway_session_id};
  if (gateway != app.state<Current>().course.gateway) take(app, gateway);
  take(app, event);
}

// What the engine reports of the current connection.
struct Heard {
  App& app;
  VoiceCall& call;

  void operator()(const voice::Connected& connected) const {
    log::info(LOG, "voice: connected (call {}) {} ms after the join", call.attempt, ms_since_join(call));
    call.connected = true;
    call.is_rejoining = false;
    call.encrypted = connected.encrypted;
    if (!call.first_connected_at) {
      call.left.reset();
      call.first_connected_at = Time::clock::now();
      play_call_cue(app, SoundCue::OwnJoin);
      toolkit::speak(app.ctx(), translate("Voice Connected"));
      const store::VoiceFlags own = own_voice_flags(app);
      if (own.self_muted) toolkit::speak(app.ctx(), translate(own.self_deafened ? "Deafened" : "Microphone muted"));
    }
    feed(app, course::event::LineStands{call.attempt});
  }

  void operator()(const voice::Speaking& change) const {
    const Snowflake user{change.user};
    if (!change.speaking) return void(call.speaking.erase(user));
    if (store::is_me(app.store(), user)) presence::note_activity();
    call.speaking.insert(user);
  }

  void operator()(const voice::UserJoined& joined) const {
    announce(SoundCue::UserJoin, Snowflake{joined.user}, "Voice Connected");
  }

  void operator()(const voice::UserLeft& left) const {
    call.speaking.erase(Snowflake{left.user});
    announce(SoundCue::UserLeave, Snowflake{left.user}, "Voice Disconnected");
  }

  void operator()(const voice::KeyHolders& told) const {
    call.key_holders.clear();
    for (const uint64_t user : told.users) call.key_holders.push_back(Snowflake{user});
  }

  void operator()(const voice::Ping& ping) const {
    call.last_ping = ping.milliseconds;
    if (call.ping_history.size() == PINGS_KEPT) call.ping_history.pop_front();
    call.ping_history.push_back({Time::clock::now(), ping.milliseconds});
  }

  void operator()(const voice::Status& status) const {
    log::info(LOG, "voice: {} (call {}, {} ms after the join)", status.text, call.attempt, ms_since_join(call));
    call.status = status.text;
    if (status.text == "resuming") call.is_cut_off = call.connected;
    if (status.text == "resumed") call.is_cut_off = false;
    if (call.connected) send_command(app.link(), commands::CheckGateway{});  // the network may be gone altogether
  }

  void operator()(const voice::Ended& ended) const {
    log::info(LOG, "voice: disconnected ({}, call {})", ended.failure ? ended.failure->text : "stopped", call.attempt);
    if (!ended.failure) return;
    const auto& [reason, kind] = *ended.failure;
    if (kind == voice::Failure::Final || kind == voice::Failure::NotEncrypted) {
      log::warn(LOG, "voice: not retrying: {}", reason);
      const char* why = kind == voice::Failure::Final
                            ? reason.c_str()
                            : "this channel isn't running end-to-end encryption (someone in it, often a bot, doesn't "
                              "support it). TalVerno only joins encrypted calls.";
      return_to_left_call(app);
      return tell_of_end(app, translate_format("Couldn't join voice: {why}", {{"why", translate(why)}}));
    }
    const uint64_t attempt = call.attempt;
    forget_connection(call);
    const bool is_sent_away = kind == voice::Failure::SentAway;
    feed(app, course::event::LineEnded{attempt, reason, is_sent_away});
    if (is_sent_away) own_flags_told(app);  // in a seat that isn't certain any more
  }

  // A sound announces who joins or leaves, and a screen reader says the name.
  void announce(SoundCue cue, Snowflake who, const char* what) const {
    if (!call.connected || store::voice_members(app.store(), call.channel).size() > MOST_PEOPLE_FOR_CUES) return;
    play_call_cue(app, cue);
    const store::User* user = store::user(app.store(), who);
    const std::string_view name = user ? store::name_in(app.store(), call.guild, call.channel, *user) : "";
    if (!name.empty()) toolkit::speak(app.ctx(), fmt::format("{}: {}", name, translate(what)));
  }
};

uint32_t bitrate_of(const store::Store& store, const VoiceCall& call) {
  constexpr uint32_t USUAL = 64'000, LEAST = 8000, MOST_BY_TIER[] = {96'000, 128'000, 256'000, 384'000};
  constexpr uint8_t TOP_TIER = 3;
  const store::Channel* channel = store::channel(store, call.channel);
  uint32_t bitrate = channel ? channel->bitrate.value_or(USUAL) : USUAL;
  if (const store::Guild* guild = call.guild ? store::guild(store, *call.guild) : nullptr) {
    const uint8_t tier = has_feature(*guild, "VIP_REGIONS") ? TOP_TIER : guild->premium_tier.value_or(0);
    bitrate = std::min(bitrate, MOST_BY_TIER[std::min(tier, TOP_TIER)]);
  }
  return std::max(bitrate, LEAST);
}

void tell_of_missing_devices(App& app, VoiceCall& call) {
  const bool lacks_microphone = voice::controls().lacks_microphone, lacks_speaker = voice::controls().lacks_speaker;
  if (std::exchange(call.lacks_microphone, lacks_microphone) != lacks_microphone) {
    if (lacks_microphone)
      app::toast_error(app, NO_MICROPHONE);
    else
      toolkit::speak(app.ctx(), translate(own_voice_flags(app).muted ? "Microphone muted" : "Microphone on"));
  }
  if (!std::exchange(call.lacks_speaker, lacks_speaker) && lacks_speaker) app::toast_error(app, NO_SPEAKER);
}

}

void join_voice(App& app, Snowflake channel) {
  if (app.state<app::Session>().demo) return app::toast_error(app, "Voice needs a real account (this is the demo).");
  presence::note_activity();
  if (is_in(app, channel)) return show_call(app);
  const auto guild = store::guild_of(app.store(), channel);
  if (const char* why = why_no_entry(app.store(), guild, channel)) return app::toast_error(app, why);
  stop_calling(app);  // otherwise the answer to a call that was asked for before would end this one

  if (guild) send_command(app.link(), commands::SubscribeToGuild{*guild});
  const auto [mute, deaf] = app.state<prefs::SelfVoice>();
  log::info(LOG, "voice: joining channel {} (mute {} deaf {})", channel.value, mute, deaf);
  begin_call(app, guild, channel);
}

void leave_voice(App& app) {
  stop_calling(app);
  app.state<Ringing>().camera_after_connect.reset();
  const VoiceCall* call = current(app);
  if (!call) return golive::stop_all_streams(app);
  presence::note_activity();
  log::info(LOG, "voice: leaving channel {}", call->channel.value);
  play_call_cue(app, SoundCue::Disconnect);
  toolkit::speak(app.ctx(), translate("Voice Disconnected"));
  feed(app, course::event::Leave{});  // this may already end the call, if the gateway has changed
  drop_call(app);
}

void leave_with_account(App& app) {
  if (current(app)) app::toast(app, "Voice Disconnected");
  leave_voice(app);
}

// A user who joins too late would start a new call, alone and with an open microphone.
void leave_ended_call(App& app) {
  const VoiceCall* call = current(app);
  if (!call || !call->was_running || call->first_connected_at || app.state<Ringing>().calls.contains(call->channel))
    return;
  return_to_left_call(app);
  app::toast(app, "The call ended before you joined it.");
}

void leave_at_exit(App& app) {
  stop_calling(app);  // otherwise that call would begin while the program waits for its last messages
  camera::stop_camera_test(app);
  feed(app, course::event::Leave{});
  drop_call(app);
  if (voice::Engine* engine = voice::loaded_engine()) engine->finish(500ms);
}

void own_seat_told(App& app, const course::event::SeatTold& told) {
  feed(app, told);
  if (!sits_in_call(app)) return;
  VoiceCall& call = *current(app);
  if (!call.attempt) log::info(LOG, "voice: own voice state after {} ms", ms_since_join(call));
  follow_voice_state(app, call);
}

void own_flags_told(App& app) {
  if (sits_in_call(app)) follow_voice_state(app, *current(app));
}

void server_named(App& app, std::optional<Snowflake> guild, std::optional<course::VoiceServer> server) {
  const VoiceCall* call = current(app);
  if (!call || call->guild != guild) return;
  if (!server) return log::info(LOG, "voice: voice server update without an endpoint (waiting for the next one)");
  log::info(LOG, "voice: voice server {} after {} ms", voice_server_label(server->endpoint), ms_since_join(*call));
  feed(app, course::event::ServerNamed{guild, std::move(*server)});
}

void check_session_renewed(App& app) {
  const store::Store& store = app.store();
  auto& ringing = app.state<Ringing>();
  ringing.calls.clear();  // the service sends them again, with those who are still rung
  ringing.declined.clear();
  if (const auto states = store->me ? store->voice_states.find(store->me->id) : store->voice_states.end();
      states != store->voice_states.end())
    log::info(LOG, "voice: this account is in voice elsewhere (channel {})", states->second.front().channel.value);
  if (const VoiceCall* call = current(app); call && call->guild)
    send_command(app.link(), commands::SubscribeToGuild{*call->guild});
  feed(app, course::event::TimePassed{});
}

void handle_voice_event(App& app, backend::events::Voice&& report) {
  if (VoiceCall* call = current(app); call && call->attempt == report.attempt)
    std::visit(Heard{app, *call}, report.event);
}

void update_call(App& app, toolkit::Context& ctx) {
  feed(app, course::event::TimePassed{});
  const course::State& course = app.state<Current>().course;
  const bool is_awaited = std::holds_alternative<course::Joining>(course.line) && !course::has_wanted_seat(course);
  if (is_awaited && ends_without_entry(app, course.wish->seat)) return;  // somebody else has taken the last seat
  VoiceCall* call = current(app);
  if (!call) return;
  // The login page hides the call, and nobody could mute or hang up there.
  if (!app.state<app::Session>().wanted) return leave_with_account(app);
  app::stand_in(app, call->channel);
  ctx.request_redraw_after(1);  // for the call's clock
  if (const uint32_t bitrate = bitrate_of(app.store(), *call); std::exchange(call->sent_bitrate, bitrate) != bitrate)
    send_command(app.link(), commands::SetVoiceBitrate{bitrate});
  if (call->connected) tell_of_missing_devices(app, *call);
  look_for_unseen_listeners(app, *call);
}

}
