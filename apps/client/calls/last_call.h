#pragma once

#include <filesystem>
#include <optional>

#include "calls/voice_call.h"

// A user who was in a call when the program ended or the computer slept is asked whether they want to go back. The file
// last-call.json exists during a call.
namespace voice_call {

void load_last_call(App&, const std::filesystem::path& file);  // nothing is written before this
void keep_last_call(App&, toolkit::Context&);                  // each frame

struct LastCallOffer {
  Snowflake channel;
  const char* why;
};
std::optional<LastCallOffer> last_call_offer(App&);  // none: show no notice
void offer_call_before_sleep(App&);                  // the call that has just ended
void dismiss_last_call(App&);

}
