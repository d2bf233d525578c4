#pragma once

#include "calls/voice_call.h"

// Calls in conversations, from the click until somebody comes or declines.
namespace voice_call {

void start_call(App&, Snowflake channel);  // joins the call that runs there, or rings the others
void start_video_call(App&, Snowflake channel);

void accept_call(App&, Snowflake channel);  // joins and shows it
void decline_call(App&, Snowflake channel);
void note_rung(App&, Snowflake channel, std::vector<Snowflake> users);

void update_ringing(App&, toolkit::Context&);  // each frame

}
