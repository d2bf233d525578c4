#pragma once

#include <cstdint>
#include <span>

#include "net/task.h"
#include "toolkit/input.h"

// When the user was last active. The interface thread writes it; the network thread reads it to tell others that the
// user is away.
namespace presence {

uint64_t now_ms();  // since 1970

void note_activity();                              // any thread
void note_input(std::span<const toolkit::Event>);  // called in each frame with all its events

// When the user was last active. Input only counts half a second after it happened.
uint64_t last_active_ms(uint64_t now);

// When there was last any input. A mere movement of the mouse counts here, though it doesn't end the idle status that
// others see.
uint64_t last_touched_ms();

// user_is_back() waits for the next activity of a user who counts as away.
void watch_for_return(bool is_away);
net::Task<> user_is_back();

// When the latest input begins to count as activity. 0: there was no input.
uint64_t latest_input_counts_at();

}
