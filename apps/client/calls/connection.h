#pragma once

#include <optional>

#include "calls/voice_call.h"

namespace backend::events {
struct Voice;
}

// Tells the course of the call what happens, and carries out what it says.
namespace voice_call {

inline constexpr const char* LOG = "talverno::voice_call";

void begin_call(App&, std::optional<Snowflake> guild, Snowflake channel);  // in place of the one there is
void go_back(App&);  // from one that can't be entered, to the call that was left for it
void hang_up(App&);
void leave_with_account(App&);  // whose screen goes, and the call with it

void own_seat_told(App&, const course::event::SeatTold&);  // of this client or another
void own_flags_told(App&);                                 // in the seat that is known already
void server_named(App&, std::optional<Snowflake> guild, std::optional<course::VoiceServer>);
void check_session_renewed(App&);  // after READY

void handle_voice_event(App&, backend::events::Voice&&);
void update_call(App&, toolkit::Context&);  // each frame

// Before the program ends: says goodbye, and leaves the offer to reconnect.
void hang_up_at_exit(App&);

}
