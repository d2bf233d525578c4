#pragma once

#include <cstdint>

// The push-to-talk key, which works in whatever window the focus is.
namespace hotkey {

// The key's number in platform/global_keys.h; 0: the microphone opens by voice activity. The key is polled only while
// `is_needed`, so that a client outside a call sleeps.
void set_push_to_talk(uint32_t key, bool is_needed);

bool takes_middle_button();  // then that button starts no autoscroll

}
