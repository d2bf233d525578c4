#pragma once

#include <filesystem>
#include <optional>

#include "calls/voice_call.h"

// Whoever was in a call when the program ended or the computer slept is asked whether they want to go back. The file
// last-call.json exists while they are in one.
namespace voice_call {

void load_last_call(App&, const std::filesystem::path& file);  // before it nothing is written
void keep_last_call(App&, toolkit::Context&);                  // each frame

struct LastCallOffer {
  Snowflake channel;
  const char* why;
};
std::optional<LastCallOffer> last_call_offer(App&);  // while the notice is to be shown
void offer_call_before_sleep(App&);                  // which has just ended
void dismiss_last_call(App&);

}
