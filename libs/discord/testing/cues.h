#pragma once

namespace discord::testing {

// In World::state. Off at first, so that the clients of a test neither load a decoder nor make a sound.
struct Cues {
  bool are_served = false;
};

}
