#pragma once

#include <functional>

namespace appshell {

// When the X server goes, as at a log-out, Xlib ends the process from within whichever call notices it. `last_steps`
// run before that, on the thread that gave them and at most once. None: nothing is left to do.
void before_screen_is_lost(std::function<void()> last_steps);

}
