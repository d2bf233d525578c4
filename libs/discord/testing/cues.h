#pragma once

namespace discord::testing {

// Whether the client's own sounds are served. In World::state. Off at first, so that the clients of a test neither load
// a decoder nor make a sound.
struct Cues {
  bool are_served = false;
};

}
