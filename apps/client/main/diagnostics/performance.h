#pragma once

#include <optional>

#include "app/app.h"

namespace net_images {
class Loaders;
}

// With TALVERNO_PERF in the environment, the log says every five seconds what the frames cost and which lines of code
// asked for them.
namespace diagnostics {

void note_frame_start(app::App&, toolkit::Context&);
void note_events_taken(app::App&, toolkit::Context&);
void note_frame_end(app::App&, std::optional<double> last_cpu_seconds, const net_images::Loaders&);

}
