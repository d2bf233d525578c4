#pragma once

#include <functional>

namespace appshell {

// When the X server ends, for example at a log-out, Xlib ends the process from within whichever call notices it.
// `last_steps` run before that, at most once, and only on the thread that set them. An empty function removes them.
void before_screen_is_lost(std::function<void()> last_steps);

}
