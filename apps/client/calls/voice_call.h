#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "media/audio/cues.h"

// The call that the account is in or is joining from here. What changes it runs as an action, never while drawing.
namespace voice_call {

using app::App;
using discord::model::Snowflake;
using Time = std::chrono::steady_clock::time_point;

constexpr size_t PINGS_KEPT = 60;

struct PingSample {
  Time at;
  uint32_t milliseconds = 0;
};

struct VoiceServer {
  std::string token, endpoint;
};

// To join again, the account first leaves the channel: only then does the service name a server anew.
struct Rejoin {
  std::string reason;
  Time at;                    // when to leave
  std::optional<Time> asked;  // the gateway, for what it still has to say; none: all was heard
  std::optional<Time> left_at;
  bool left_confirmed = false;
};

// The voice server has sent us away. It does so also when we are moved, so the gateway gets a moment to name another.
struct Dismissal {
  std::string reason;
  Time at;
};

struct VoiceCall {
  std::optional<Snowflake> guild;  // none: in a conversation
  Snowflake channel{};

  bool connected = false;
  bool encrypted = false;   // from end to end; known once connected
  bool is_cut_off = false;  // still connected, but the way to the server is lost for now
  std::string status;       // the engine's last word: "connecting", "discovering", "securing" …
  std::optional<Time> connected_at, first_connected_at;
  std::set<Snowflake> speaking;
  std::optional<uint32_t> last_ping;    // milliseconds
  std::deque<PingSample> ping_history;  // newest last
  bool popout_open = false;             // of the voice panel

  Time joined_at;                             // or when the engine was last told to connect
  uint64_t attempt = 0;                       // reports of the engine with another number are of an earlier connection
  std::vector<std::string> gateway_sessions;  // of this client since the join; the newest last
  std::optional<std::string> session_id;      // that of our voice state
  std::optional<VoiceServer> server;
  bool connect_pending = false;  // the engine was told of this server
  std::optional<uint32_t> sent_bitrate;

  std::optional<Rejoin> rejoin;
  uint64_t rejoin_count = 0;
  std::optional<Time> gateway_lost_at;      // while it is away
  std::optional<uint64_t> gateway_returns;  // how many the last frame knew of: it may go and return between two
  std::optional<Time> gateway_asked_at;     // whether it is still there
  std::optional<Dismissal> dismissal;
  bool told_of_microphone = false, told_of_speaker = false;  // that there is none
};

struct Current {
  std::optional<VoiceCall> call;

  // This client's seat as the gateway last told it, and our leaves that it hasn't answered yet, by guild. Both outlast
  // a call.
  bool is_seated = false;
  std::vector<std::optional<Snowflake>> leaves;
};

VoiceCall* current(App&);  // null: no call
bool is_connected(App&);
bool is_in(App&, Snowflake channel);     // connected or on the way
bool is_speaking(App&, Snowflake user);  // in this call

void join_voice(App&, Snowflake channel);  // the call's own channel: shows it
void leave_voice(App&);
void show_call(App&);  // opens the call's channel, if there is a call

// The flags are app.state<prefs::SelfVoice>(); who is deafened is muted too.
void toggle_mute(App&);
void toggle_deafen(App&);

void play_call_cue(App&, audio::SoundCue);                  // if the user wants it, at the output volume
std::string voice_server_label(std::string_view endpoint);  // "rotterdam1234"

}
