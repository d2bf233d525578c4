#pragma once

namespace client {

// Once the window has closed and nothing is saved any more: logs every account out, removes the settings and the
// caches.
void reset();
void reset_and_restart();

}
