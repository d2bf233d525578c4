#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "drawcore/shape.h"
#include "toolkit/fwd.h"

// What moves by the clock alone, a sticker or the caret, goes on between two frames: no pass runs for it, and all
// else on the screen stays as the last frame left it. What a pass asks for here holds until the next pass.
namespace toolkit {

// Changes textures to what they show at that time, and answers when it wants to do so again; none: never.
using Mover = std::function<std::optional<double>(Context&, double time)>;
void keep_moving(Context&, double first_time, Mover);

// Paints the shape of this moment, and the later ones in its place. All its parts must have the same texture.
struct Pose {
  drawcore::Shape shape;
  double seconds = 0;  // for which it stays
};
using PoseAt = std::function<Pose(double time)>;
void paint_moving(Context&, Painter&, PoseAt);

// For the shell, after Context::tessellate. Times are those of InputState::time.
struct Movement {
  drawcore::TextureDelta textures;
  std::vector<uint32_t> replaced;  // among the primitives, rising
};
std::optional<double> next_movement(const Context&);
Movement move_on(Context&, double time, std::span<drawcore::ClipPrimitive> of_last_frame);

}
