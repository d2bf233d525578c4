#pragma once

#include <cstdint>

#include "toolkit/context.h"

// Floating layers fade and grow in when they open, and fade out when they close.
namespace ui::motion {

enum class Kind : uint8_t {
  Pop,    // the default
  Slide,  // in from `offset`, without fading
  Zoom,   // grows from much smaller
  Off,
};

struct Request {
  Kind kind = Kind::Pop;
  toolkit::Vec2 offset{};
  uint64_t restart = 0;  // a new value starts the opening again, for a popout that moves to another person
};

// Holds for this frame only: call it in every frame in which the layer is shown.
void request(toolkit::Context&, toolkit::LayerId, Request);

// Once a frame, after the whole interface was drawn.
void run_frame(toolkit::Context&);
void stop(toolkit::Context&);  // ends all motion at once

}
