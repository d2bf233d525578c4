#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "drawcore/shape.h"
#include "toolkit/fwd.h"

// Frames on demand. What moves by the clock alone, such as a sticker or the caret, moves between two frames: it needs
// no pass, and everything else on the screen stays as it is. What a pass asks for here is valid until the next pass.
//
// Nothing moves while nobody looks, since a window may be left open for days. paint_moving() checks is_watched()
// itself; a Mover has to do it.
namespace toolkit {

bool is_left_alone(const Context&);  // the window has had no input for minutes
bool is_watched(const Context&);     // somebody may be looking: the window has the keyboard, and isn't left alone
double looks_closely_until(const Context&);  // for a while after the last input; in InputState::time

// Changes textures to what they show at that time. Returns when it wants to be called again; none: never.
using Mover = std::function<std::optional<double>(Context&, double time)>;
void keep_moving(Context&, double first_time, Mover);

struct Pose {
  drawcore::Shape shape;
  std::optional<double> seconds = {};  // how long it stays; none: until the next pass
};
using PoseAt = std::function<Pose(double time)>;
enum class Pace : uint8_t {
  Smooth,   // whenever the Pose wants it, as long as the window is watched
  Waiting,  // only shows that something is still to come: fewer steps while nobody looks closely
};
constexpr double WAITING_STEP = 1.25;  // seconds

// Paints the shape for this moment, and later replaces it by the next ones. All its parts must have the same texture.
void paint_moving(Context&, Painter&, Pace, PoseAt);

// For the shell, after Context::tessellate. Times are those of InputState::time.
struct Movement {
  drawcore::TextureDelta textures;
  std::vector<uint32_t> replaced;  // indices of primitives, in rising order
};
std::optional<double> next_movement(const Context&);
Movement move_on(Context&, double time, std::span<drawcore::ClipPrimitive> of_last_frame);

}
