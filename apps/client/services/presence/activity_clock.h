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

// Typing counts half a second after it happened.
uint64_t last_active_ms(uint64_t now);

// While the user counts as away, the next activity ends user_is_back() at once.
void watch_for_return(bool is_away);
net::Task<> user_is_back();

// The moment until which the latest input hasn't counted yet; 0: there was none.
uint64_t latest_input_counts_at();

}
