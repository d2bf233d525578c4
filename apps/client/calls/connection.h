#pragma once

#include <optional>

#include "calls/voice_call.h"

namespace backend::events {
struct Voice;
}

// Joins and leaves a call, and keeps it going: reports what happens to the state machine in course.h, and carries out
// what that decides.
namespace voice_call {

void join_voice(App&, Snowflake channel);  // shows the call if the user is already in that channel
void leave_voice(App&);
void leave_with_account(App&);  // when the account's screens close
void leave_ended_call(App&);    // if it ended before the user was in it
void leave_at_exit(App&);       // keeps the offer to reconnect

void own_seat_told(App&, const course::event::SeatTold&);  // the account's seat, in this client or another
void own_flags_told(App&);                                 // in the seat that is known already
void server_named(App&, std::optional<Snowflake> guild, std::optional<course::VoiceServer>);
void check_session_renewed(App&);  // after READY

void handle_voice_event(App&, backend::events::Voice&&);
void update_call(App&, toolkit::Context&);  // each frame

}
