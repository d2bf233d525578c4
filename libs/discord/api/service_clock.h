#pragma once

#include <cstdint>

#include "net/headers.h"

// The service's time, by which a timeout or a temporary status ends: this computer's clock may be hours off. All
// functions can be called from any thread.
namespace discord::http {

uint64_t service_now_ms();  // since 1970
void compare_clocks(const net::Headers& answer);

}
