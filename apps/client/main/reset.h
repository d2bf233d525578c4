#pragma once

namespace client {

// Logs out every account and removes the settings and caches. Call this when the window has closed and nothing is saved
// any more.
void reset();
void reset_and_restart();

}
