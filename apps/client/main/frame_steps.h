#pragma once

#include <span>

#include "app/app.h"

namespace client {

using FrameStep = void (*)(app::App&, toolkit::Context&);
std::span<const FrameStep> frame_steps();

void run_frame(app::App&, toolkit::Context&);

}
