#pragma once

#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

#include "calls/voice_call.h"

// Calls in conversations: who is rung, and what follows once such a call stands.
namespace voice_call {

struct Ringing {
  std::map<Snowflake, std::vector<Snowflake>> calls;  // every conversation with a call -> the users being rung
  std::set<Snowflake> declined;
  std::optional<Snowflake> checking, ring_after_connect, camera_after_connect;  // channels
};

void start_call(App&, Snowflake channel);  // joins the one that runs there, or rings the others
void start_video_call(App&, Snowflake channel);

std::optional<Snowflake> incoming_ring(App&);  // the conversation that rings this account
std::span<const Snowflake> users_being_rung(App&, Snowflake channel);
void accept_call(App&, Snowflake channel);  // joins and shows it
void decline_call(App&, Snowflake channel);

void update_ringing(App&, toolkit::Context&);  // each frame

}
