#pragma once

#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "calls/voice_call.h"

// Calls in conversations: who is rung, and what follows once such a call stands.
namespace voice_call {

// A call that the user has started, from the click until somebody comes or declines.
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

void start_call(App&, Snowflake channel);  // joins the one that runs there, or rings the others
void start_video_call(App&, Snowflake channel);
void drop_started_call(App&);                   // the call that the user is in goes on
std::optional<Snowflake> call_asked_for(App&);  // the started call's conversation, before it is joined
bool is_calling(App&, Snowflake channel);       // the others there, who may not be rung yet
void ring_again_on_return(App&);                // a call that everybody has left ends, and its ringing with it
void note_rung(App&, Snowflake channel, std::vector<Snowflake> users);

std::optional<Snowflake> incoming_ring(App&);  // the conversation that rings this account
std::span<const Snowflake> users_being_rung(App&, Snowflake channel);
void accept_call(App&, Snowflake channel);  // joins and shows it
void decline_call(App&, Snowflake channel);
// Whoever came too late would begin another call, in which they are alone with an open microphone.
void leave_ended_call(App&);

void update_ringing(App&, toolkit::Context&);  // each frame

}
