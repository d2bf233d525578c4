#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "calls/course.h"
#include "discord/model/snowflake.h"
#include "media/audio/cues.h"
#include "store/voice_states.h"

// What the client knows of calls: the one that the account is in or is joining from here, and those that ring in
// conversations. connection.h joins and leaves, ringing.h starts and accepts. Change a call in an action, never while
// drawing.
namespace voice_call {

using app::App;
using discord::model::Snowflake;
using Time = std::chrono::steady_clock::time_point;

inline constexpr const char* LOG = "talverno::voice_call";
constexpr size_t PINGS_KEPT = 60;

inline constexpr const char* NO_MICROPHONE =
    "No microphone could be opened. You can listen, but the others can't hear you.";
inline constexpr const char* NO_SPEAKER =
    "Your speaker is gone. Until it is back, you can't hear the others and they can't hear you.";

struct PingSample {
  Time at;
  uint32_t milliseconds = 0;
};

// What the screens know of the call, and what the engine reports of its connection.
struct VoiceCall {
  std::optional<Snowflake> guild;  // none: in a conversation
  Snowflake channel{};
  bool was_running = false;  // in a conversation: others had begun it

  bool connected = false;
  bool encrypted = false;     // from end to end; known once connected
  bool is_cut_off = false;    // still connected, but the way to the server is lost for now
  bool is_rejoining = false;  // it was connected before, or tried to be
  std::string trouble;        // why it is rejoining
  std::string status;         // the engine's last word: "connecting", "discovering", "securing" …
  std::optional<Time> first_connected_at;
  std::set<Snowflake> speaking;
  std::vector<Snowflake> key_holders;                 // who can hear the user, whether they are shown or not
  std::map<Snowflake, std::optional<Time>> unseen{};  // calls/unseen_listeners.h
  std::optional<uint32_t> last_ping;                  // milliseconds
  std::deque<PingSample> ping_history;                // newest last
  bool popout_open = false;                           // of the voice panel

  Time joined_at;        // or when the engine last began to connect
  std::string server;    // its short name
  uint64_t attempt = 0;  // the engine's reports with another number are about an earlier connection
  std::optional<uint32_t> sent_bitrate;
  bool lacks_microphone = false, lacks_speaker = false;
  store::VoiceFlags heeded;             // what the user and the engine were last told
  std::optional<Snowflake> moved_from;  // by somebody else
  std::optional<course::Seat> left;     // the seat that was left for this call, until this one is entered
  std::shared_ptr<void> sleep_lock;     // a computer that falls asleep ends its calls
};

struct Current {
  course::State course;  // outlasts a call: the gateway may not know yet that the user left
  std::optional<VoiceCall> call;
};

// A call in a conversation that the user has started, from the click until somebody comes or declines.
struct StartedCall {
  Snowflake channel;
  enum Step : uint8_t { Asking, Joining, Ringing } step = Asking;  // first the service is asked whether it may ring
};

struct Ringing {
  std::map<Snowflake, std::vector<Snowflake>> calls;  // every conversation with a call -> the users being rung
  std::set<Snowflake> declined;
  std::optional<StartedCall> started;
  std::optional<Snowflake> camera_after_connect;  // a channel
};

VoiceCall* current(App&);  // null: no call
bool is_connected(App&);
bool is_in(App&, Snowflake channel);  // connected or on the way
bool is_in_guild(App&, Snowflake guild);
bool waits_for_gateway(App&);            // nothing is tried until it is back
bool is_speaking(App&, Snowflake user);  // in this call
bool is_deafened(App&);                  // by the user or by the server: nothing of the call is heard

// Whether somebody in a channel is muted, deafened and so on. In this call the user's own switches count at once,
// before the service has confirmed them.
store::VoiceFlags voice_flags(App&, Snowflake channel, Snowflake user);
store::VoiceFlags own_voice_flags(App&);  // in this call

std::optional<Snowflake> call_asked_for(App&);  // the started call's conversation, before it is joined
bool is_calling(App&, Snowflake channel);       // the others there, who may not be rung yet
void stop_calling(App&);                        // the call that the user is in goes on
std::optional<Snowflake> incoming_ring(App&);   // the conversation that rings this account
std::span<const Snowflake> users_being_rung(App&, Snowflake channel);

void show_call(App&);  // opens the channel of the call, or of the one that the user has just started

// These change app.state<prefs::SelfVoice>(). A deafened user is muted, too.
void toggle_mute(App&);
void toggle_deafen(App&);

void play_call_cue(App&, audio::SoundCue);                  // if the user wants it, at the output volume
std::string voice_server_label(std::string_view endpoint);  // "rotterdam1234"

}
