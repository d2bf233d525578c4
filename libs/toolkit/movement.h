#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "drawcore/shape.h"
#include "toolkit/fwd.h"

// Frames on demand. What moves by the clock alone, a sticker or the caret, goes on between two frames: no pass runs for
// it, and all else on the screen stays as the last frame left it. What a pass asks for here holds until the next pass.
//
// Nothing moves for nobody, since a window may be left open for days: paint_moving() rests while is_watched() says no,
// and whoever calls keep_moving() asks that themselves.
namespace toolkit {

bool is_left_alone(const Context&);          // nobody has touched the window for minutes
bool is_watched(const Context&);             // somebody may be looking: it has the keyboard, and isn't left alone
double looks_closely_until(const Context&);  // whoever has touched it last; as InputState::time

// Changes textures to what they show at that time, and answers when it wants to do so again; none: never.
using Mover = std::function<std::optional<double>(Context&, double time)>;
void keep_moving(Context&, double first_time, Mover);

struct Pose {
  drawcore::Shape shape;
  std::optional<double> seconds = {};  // for which it stays; none: until the next pass
};
using PoseAt = std::function<Pose(double time)>;
enum class Pace : uint8_t {
  Smooth,   // as it asks, for as long as it is watched
  Waiting,  // it only says that something is still to come: while nobody looks closely, a step now and then will do
};
constexpr double WAITING_STEP = 1.25;  // seconds

// Paints the shape of this moment, and the later ones in its place. All its parts must have the same texture.
void paint_moving(Context&, Painter&, Pace, PoseAt);

// For the shell, after Context::tessellate. Times are those of InputState::time.
struct Movement {
  drawcore::TextureDelta textures;
  std::vector<uint32_t> replaced;  // among the primitives, rising
};
std::optional<double> next_movement(const Context&);
Movement move_on(Context&, double time, std::span<drawcore::ClipPrimitive> of_last_frame);

}
