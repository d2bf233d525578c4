#pragma once

#include <filesystem>
#include <optional>

#include "calls/voice_call.h"

// The file last-call.json exists while the user is in a call, so that the next start can offer to go back.
namespace voice_call {

void load_last_call(App&, const std::filesystem::path& file);  // before it nothing is written
void keep_last_call(App&, toolkit::Context&);                  // each frame

std::optional<Snowflake> last_call_offer(App&);  // the channel, while the notice is to be shown
void reconnect_last_call(App&);
void dismiss_last_call(App&);

}
