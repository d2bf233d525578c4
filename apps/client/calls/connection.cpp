#include "calls/connection.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "backend/commands/requests.h"
#include "backend/commands/servers.h"
#include "backend/commands/voice.h"
#include "backend/events/voice.h"
#include "backend/link.h"
#include "base/log.h"
#include "calls/camera.h"
#include "calls/golive/golive.h"
#include "calls/preferences.h"
#include "calls/ringing.h"
#include "local/prefs/notifications.h"
#include "services/presence/activity_clock.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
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

constexpr std::chrono::seconds REJOIN_DELAYS[] = {1s, 2s, 4s, 8s, 15s};
constexpr auto ANSWER_PATIENCE = 2s, JOIN_PATIENCE = 20s, LEAVE_PATIENCE = 3s, STABLE_AFTER = 30s,
               ASK_GATEWAY_EVERY = 4s;
constexpr auto DISMISSAL_PATIENCE = 6s, GATEWAY_PATIENCE = 6s;  // in which one that has gone unnoticed is found out
constexpr auto NEXT_WORD_PATIENCE = 1s;                         // for what the gateway tells together
constexpr size_t MOST_PEOPLE_FOR_CUES = 25;

int64_t ms_since_join(const VoiceCall& call) {
  return (Time::clock::now() - call.joined_at) / 1ms;
}

// Asks for a frame at that time, unless it has come.
bool has_come(toolkit::Context& ctx, Time time) {
  const std::chrono::duration<double> left = time - Time::clock::now();
  if (left > 0s) ctx.request_redraw_after(left.count());
  return left <= 0s;
}

// From now on the reports of the engine's connection are those of an earlier one.
void forget_connection(VoiceCall& call) {
  call.attempt = 0;
  call.connected = call.is_cut_off = false;
  call.speaking.clear();
  call.dismissal.reset();
}

// What the service has named is void: it will name them anew.
void forget_login(VoiceCall& call) {
  forget_connection(call);
  call.connect_pending = false;
  call.session_id.reset();
  call.server.reset();
}

void try_to_connect(App& app, VoiceCall& call) {
  static uint64_t attempts = 0;
  const auto& me = app.store()->me;
  if (!me || call.connect_pending || call.rejoin || !call.session_id || !call.server) return;
  forget_connection(call);
  call.connect_pending = true;
  call.attempt = ++attempts;
  log::info(LOG, "voice: connecting to {} (call {}, {} ms after the join)", voice_server_label(call.server->endpoint),
            call.attempt, ms_since_join(call));
  call.joined_at = Time::clock::now();
  send_command(app.link(), commands::StartVoiceCall{.session_id = *call.session_id,
                                                    .token = call.server->token,
                                                    .endpoint = call.server->endpoint,
                                                    .attempt = call.attempt,
                                                    .user = me->id,
                                                    .server = call.guild.value_or(call.channel),
                                                    .channel = call.channel,
                                                    .redraw = golive::picture_redraw(app)});
}

// Who was in the call stays in it until they leave; a join that never succeeds is given up.
void reconnect_voice(App& app, VoiceCall& call, const std::string& reason) {
  if (!call.first_connected_at && call.rejoin_count == std::size(REJOIN_DELAYS)) {
    log::warn(LOG, "voice: giving up after {} rejoins: {}", call.rejoin_count, reason);
    app::toast_error(app, translate_format("Couldn't reconnect to voice: {why}", {{"why", reason}}));
    return leave_voice(app);
  }
  const std::chrono::seconds delay = REJOIN_DELAYS[std::min(call.rejoin_count++, std::size(REJOIN_DELAYS) - 1)];
  log::info(LOG, "voice: rejoin {} in {}s: {}", call.rejoin_count, delay.count(), reason);
  forget_login(call);
  call.rejoin = Rejoin{.reason = reason, .at = Time::clock::now() + delay};
  send_command(app.link(), commands::StopVoiceCall{});

  const auto& streams = app.state<golive::Streams>();
  if (streams.own || !streams.watched.empty()) app::toast(app, "Voice reconnecting: the stream stopped.");
  golive::stop_all_streams(app);
}

// While the network is away, its user may be moved, or go on with the call on another device. Whoever joined again
// before the gateway could tell of it would undo that.
void hear_all_before_rejoin(App& app) {
  VoiceCall* const call = current(app);
  if (!call || !call->rejoin) return;
  const Time asked = Time::clock::now();
  call->rejoin->asked = asked;
  const auto heard_all = [asked](App& app, auto&&) {
    VoiceCall* const call = current(app);
    if (call && call->rejoin && call->rejoin->asked == asked) call->rejoin->asked.reset();
  };
  send_command(app.link(), commands::CatchUp{app::answer_key(app, heard_all), GATEWAY_PATIENCE});
  send_command(app.link(), commands::CheckGateway{});
}

void end_dismissed(App& app, const VoiceCall& call) {
  app::toast_error(app, translate_format("Voice disconnected: {r}", {{"r", call.dismissal->reason}}));
  leave_voice(app);
}

void left_channel(App& app, VoiceCall& call, bool is_our_wish) {
  if (call.rejoin && call.rejoin->left_at) {
    call.rejoin->left_confirmed = true;
    forget_login(call);
  } else if (is_our_wish) {
    forget_login(call);  // the join that we sent after it is still to be answered
  } else if (call.dismissal) {
    // Whoever joins another channel on another device leaves this one first, and the next word tells of that.
    call.dismissal->at = std::min(call.dismissal->at, Time::clock::now() + NEXT_WORD_PATIENCE - DISMISSAL_PATIENCE);
  } else if (call.session_id || call.rejoin) {
    log::info(LOG, "voice: removed from channel {}", call.channel.value);
    drop_call(app);
  }
}

void entered_channel(App& app, VoiceCall& call, Snowflake channel, const std::optional<std::string>& session_id) {
  if (std::exchange(call.channel, channel) != channel) {
    if (call.connected || call.dismissal) play_call_cue(app, SoundCue::UserMoved);
    golive::stop_all_streams(app);
  }
  const store::VoiceFlags flags = store::voice_state_flags(app.store(), channel, app.store()->me->id);
  send_command(app.link(), commands::FollowVoiceState{channel, flags.server_muted, flags.server_deafened});
  if (session_id && !std::exchange(call.session_id, session_id))
    log::info(LOG, "voice: own voice state after {} ms", ms_since_join(call));
  try_to_connect(app, call);
}

// What the engine reports of the current connection.
struct Heard {
  App& app;
  VoiceCall& call;

  void operator()(const voice::Connected& connected) const {
    log::info(LOG, "voice: connected (call {}) {} ms after the join", call.attempt, ms_since_join(call));
    call.connected = true;
    call.encrypted = connected.encrypted;
    call.connected_at = Time::clock::now();
    if (call.first_connected_at) return;
    call.first_connected_at = call.connected_at;
    play_call_cue(app, SoundCue::OwnJoin);
    toolkit::speak(app.ctx(), translate("Voice Connected"));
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
    switch (kind) {
    case voice::Failure::Passing:
      reconnect_voice(app, call, reason);
      return hear_all_before_rejoin(app);
    case voice::Failure::Final:
      return give_up(reason, reason);
    case voice::Failure::NotEncrypted:
      return give_up(reason, translate("this channel isn't running end-to-end encryption (someone in it, often a bot, "
                                       "doesn't support it). TalVerno only joins encrypted calls."));
    case voice::Failure::SentAway:
      forget_connection(call);
      call.dismissal = Dismissal{reason, Time::clock::now()};
      send_command(app.link(), commands::CheckGateway{});
    }
  }

  // Who joins or leaves is told by a sound, and in words to somebody with a screen reader.
  void announce(SoundCue cue, Snowflake who, const char* what) const {
    if (!call.connected || store::voice_members(app.store(), call.channel).size() > MOST_PEOPLE_FOR_CUES) return;
    play_call_cue(app, cue);
    const store::User* user = store::user(app.store(), who);
    const std::string_view name = user ? store::name_in(app.store(), call.guild, call.channel, *user) : "";
    if (!name.empty()) toolkit::speak(app.ctx(), fmt::format("{}: {}", name, translate(what)));
  }

  void give_up(const std::string& reason, std::string_view shown) const {
    log::warn(LOG, "voice: not retrying: {}", reason);
    app::toast_error(app, translate_format("Couldn't join voice: {why}", {{"why", shown}}));
    leave_voice(app);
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

void go_on_rejoining(App& app, toolkit::Context& ctx, VoiceCall& call) {
  Rejoin& rejoin = *call.rejoin;
  if (!rejoin.left_at) {
    if (rejoin.asked || !has_come(ctx, rejoin.at)) return;
    rejoin.left_at = Time::clock::now();
    if (app.state<Current>().is_seated) send_voice_state(app, call.guild, {});
  }
  const bool has_left = rejoin.left_confirmed || !app.state<Current>().is_seated;
  if (!has_left && !has_come(ctx, *rejoin.left_at + LEAVE_PATIENCE)) return;
  log::info(LOG, "voice: rejoining ({})", rejoin.reason);
  // An earlier join that a bad line had held back may come after the leave. To another one the service names no server.
  const bool is_back = rejoin.left_confirmed && call.session_id;
  call.rejoin.reset();
  if (is_back) {
    call.joined_at = Time::clock::now();
    return try_to_connect(app, call);
  }
  forget_login(call);
  call.joined_at = Time::clock::now();
  send_voice_state(app, call.guild, call.channel);
}

// While the gateway is away nothing is tried: its answers would come all at once, and late. When it is back, the call
// begins anew, unless it was never cut or has just been sent to another server.
bool waits_for_gateway(App& app, toolkit::Context& ctx, VoiceCall& call) {
  if (is_gateway_away(app)) {
    if (!call.gateway_lost_at) call.gateway_lost_at = Time::clock::now();
    if (call.connected || !has_come(ctx, call.gateway_asked_at.value_or(Time()) + ASK_GATEWAY_EVERY)) return true;
    call.gateway_asked_at = Time::clock::now();
    send_command(app.link(), commands::CheckGateway{});
    return true;
  }
  const uint64_t returns = app::load_errors_forgotten(app);  // they are forgotten whenever it returns
  const bool has_returned = std::exchange(call.gateway_returns, returns).value_or(returns) != returns;
  const auto lost_at = std::exchange(call.gateway_lost_at, {});
  if (!(lost_at || has_returned) || call.connected || (lost_at && call.joined_at > *lost_at)) return false;
  app.state<Current>().leaves.clear();
  call.rejoin_count = 0;
  reconnect_voice(app, call, std::string(translate("the connection to Discord was renewed")));
  call.rejoin->at = Time::clock::now();
  hear_all_before_rejoin(app);
  return false;
}

// After a loss of the network the line may be dead for as long again, and nobody notices before the next heartbeat.
void check_unanswered_join(App& app, toolkit::Context& ctx, VoiceCall& call) {
  if (call.session_id || call.gateway_asked_at > call.joined_at) return;
  if (!has_come(ctx, call.joined_at + ANSWER_PATIENCE)) return;
  call.gateway_asked_at = Time::clock::now();
  send_command(app.link(), commands::CheckGateway{});
}

std::string_view why_not_connected(const VoiceCall& call) {
  if (!call.session_id) return translate("Discord didn't answer the join (no permission, or the channel is full?)");
  return call.server ? translate("the voice server didn't answer") : translate("Discord didn't assign a voice server");
}

void look_after_connected(App& app, VoiceCall& call) {
  const auto time_connected = Time::clock::now() - call.connected_at.value_or(Time::clock::now());
  if (time_connected >= STABLE_AFTER) call.rejoin_count = 0;
  if (time_connected >= LEAVE_PATIENCE) app.state<Current>().leaves.clear();
  const bool lacks_microphone = voice::controls().lacks_microphone, lacks_speaker = voice::controls().lacks_speaker;
  if (!std::exchange(call.told_of_microphone, lacks_microphone) && lacks_microphone)
    app::toast_error(app, "No microphone could be opened. You can listen, but the others can't hear you.");
  if (!std::exchange(call.told_of_speaker, lacks_speaker) && lacks_speaker)
    app::toast_error(app, "Your speaker is gone. Until it is back, you can't hear the others and they can't hear you.");
}

}

bool is_gateway_away(App& app) {
  const app::Connection connection = app.state<app::Session>().connection;
  return connection == app::Connection::Connecting || connection == app::Connection::Disconnected;
}

void send_voice_state(App& app, std::optional<Snowflake> guild, std::optional<Snowflake> channel) {
  if (!channel) app.state<Current>().leaves.push_back(guild);
  const auto [mute, deaf] = app.state<prefs::SelfVoice>();
  send_command(app.link(), commands::UpdateVoiceState{guild, channel, mute || deaf, deaf});
}

void drop_call(App& app) {
  golive::stop_all_streams(app);
  camera::leave_call(app);
  send_command(app.link(), commands::StopVoiceCall{});
  app.state<Current>().call.reset();
  voice::controls().lacks_microphone = voice::controls().lacks_speaker = false;
  prefs::apply_voice(app);  // the push-to-talk key needs no more polling
}

void own_state_changed(App& app, const OwnVoiceState& state) {
  VoiceCall* call = current(app);
  const std::string& our_session = app.store()->gateway_session_id;
  if (state.session_id && !our_session.empty() && state.session_id != our_session) {
    // A join of ours that is still to be sent or answered comes after theirs.
    if (!call || !state.channel || !(call->session_id || (call->rejoin && call->first_connected_at))) return;
    // What a lost session of ours had sent may arrive late.
    if (!call->connected && std::ranges::count(call->gateway_sessions, *state.session_id)) return;
    log::info(LOG, "voice: joined on another device; leaving here");
    drop_call(app);
    return app::toast(app, "You joined voice on another device.");
  }
  auto& [_, is_seated, leaves] = app.state<Current>();
  is_seated = state.channel.has_value();
  const auto answered = is_seated ? leaves.end() : std::ranges::find(leaves, state.guild);
  const bool is_our_wish = answered != leaves.end();
  if (is_our_wish) leaves.erase(answered);
  if (!call || state.guild != call->guild) return;
  state.channel ? entered_channel(app, *call, *state.channel, state.session_id) : left_channel(app, *call, is_our_wish);
}

void server_assigned(App& app, std::optional<Snowflake> guild, std::optional<VoiceServer> server) {
  VoiceCall* call = current(app);
  if (!call || call->guild != guild) return;
  if (!server) return log::info(LOG, "voice: voice server update without an endpoint (waiting for the next one)");
  log::info(LOG, "voice: voice server {} after {} ms", voice_server_label(server->endpoint), ms_since_join(*call));
  call->server = std::move(server);
  call->connect_pending = false;
  try_to_connect(app, *call);
}

void check_session_renewed(App& app) {
  const store::Store& store = app.store();
  app.state<Ringing>().calls.clear();  // the service tells them anew
  if (const auto states = store->me ? store->voice_states.find(store->me->id) : store->voice_states.end();
      states != store->voice_states.end())
    log::info(LOG, "voice: this account is in voice elsewhere (channel {})", states->second.front().channel.value);

  VoiceCall* call = current(app);
  if (!call) return;
  if (call->guild) send_command(app.link(), commands::SubscribeToGuild{*call->guild});
  if (std::ranges::count(call->gateway_sessions, store->gateway_session_id)) return;
  call->gateway_sessions.push_back(store->gateway_session_id);
  app.state<Current>().is_seated = false;  // of this session the service knows no seat
  if (call->rejoin) return;
  if (call->rejoin_count > 0) --call->rejoin_count;  // this one isn't the call's fault
  reconnect_voice(app, *call, std::string(translate("the connection to Discord was renewed")));
  hear_all_before_rejoin(app);
}

void handle_voice_event(App& app, backend::events::Voice&& report) {
  if (VoiceCall* call = current(app); call && call->attempt == report.attempt)
    std::visit(Heard{app, *call}, report.event);
}

void update_call(App& app, toolkit::Context& ctx) {
  VoiceCall* call = current(app);
  if (!call) return;
  ctx.request_redraw_after(1);  // for the call's clock
  if (const uint32_t bitrate = bitrate_of(app.store(), *call); std::exchange(call->sent_bitrate, bitrate) != bitrate)
    send_command(app.link(), commands::SetVoiceBitrate{bitrate});

  if (waits_for_gateway(app, ctx, *call)) return;
  if (call->rejoin) return go_on_rejoining(app, ctx, *call);
  if (call->connected) return look_after_connected(app, *call);
  check_unanswered_join(app, ctx, *call);
  if (call->dismissal) {
    if (has_come(ctx, call->dismissal->at + DISMISSAL_PATIENCE)) end_dismissed(app, *call);
  } else if (has_come(ctx, call->joined_at + JOIN_PATIENCE)) {
    reconnect_voice(app, *call, std::string(why_not_connected(*call)));
  }
}

void hang_up_at_exit(App& app) {
  camera::stop_camera_test(app);
  if (const VoiceCall* call = current(app)) {
    send_voice_state(app, call->guild, {});
    drop_call(app);
  }
  if (voice::Engine* engine = voice::loaded_engine()) engine->finish(500ms);
}

}
