#pragma once

#include <cstdint>
#include <span>

#include "net/task.h"
#include "toolkit/input.h"

// When the user was last seen active. Written by the interface, read by whoever tells others that the user is away.
namespace presence {

uint64_t now_ms();  // since 1970

void note_activity();                              // any thread
void note_input(std::span<const toolkit::Event>);  // of each frame, all of them

// When the user was last active. Typing counts only half a second after it happened.
uint64_t last_active_ms(uint64_t now);

// When there was last any input, also a mere movement of the mouse, which doesn't end the idle status that others see.
uint64_t last_touched_ms();

// user_is_back() waits for the next activity of a user who counts as away.
void watch_for_return(bool is_away);
net::Task<> user_is_back();

// When the latest input will count, or has begun to. 0: there was no input.
uint64_t latest_input_counts_at();

}
