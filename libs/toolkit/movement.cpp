/*
 * Repaints shapes that change by the clock alone, without running a pass. During a pass, callbacks
 * and moving shapes are collected in the context's state. Then place_moving_shapes() turns their
 * slots within a layer into indices within the frame, tessellate() gives each a primitive of its
 * own, and move_on() replaces those primitives and works out when the next change is due. The
 * steps must come in this order, since each reads what the one before has stored.
 */
#include "toolkit/movement.h"

#include <algorithm>

#include "drawcore/tessellator.h"
#include "toolkit/inside.h"

namespace toolkit {
namespace {

using drawcore::ClipPrimitive, drawcore::ClipShape, drawcore::tessellator::Tessellator;

// Built anew for each use, so that it has the size of the font atlas at that moment.
Tessellator make_tessellator(ContextState& state, float pixels_per_point) {
  const auto& fonts = state.font_system();
  return {pixels_per_point, {}, fonts.atlas_size(), fonts.disc_sprites()};
}

ClipPrimitive own_primitive(Tessellator& tessellator, const ClipShape& clipped) {
  std::vector<ClipPrimitive> meshes;  // at most one, since the parts of a pose share a texture
  tessellator.tessellate_clip_shape(clipped.clip, clipped.shape, meshes);
  // A pose that yields no mesh still gets an empty primitive, so that the index of each moving
  // shape stays valid and a later pose can fill it.
  return meshes.empty() ? ClipPrimitive{clipped.clip, drawcore::Mesh{}} : std::move(meshes.front());
}

// Keeps the earlier of the two times; none counts as later than any time.
void bring_forward(std::optional<double>& due, std::optional<double> time) {
  if (time && (!due || *time < *due)) due = time;
}

// When the next pose is due. None: not before the next pass, which happens at the latest when the user returns to the
// window.
std::optional<double> next_pose(const ContextState& state, Pace pace, double time, std::optional<double> seconds) {
  if (!seconds || !state.is_watched(time)) return {};
  // Last touched at 5, the window is looked at closely until 15. At 20 a pose of 0.25 seconds is
  // then followed at 20.25 if it is smooth, but at 21.25 if it is waiting. A pose of 3 seconds
  // keeps its 3 in both cases.
  const bool steps = pace == Pace::Waiting && time >= state.looks_closely_until();
  return time + (steps ? std::max(*seconds, WAITING_STEP) : *seconds);
}

}

bool ContextState::is_left_alone(double time) const {
  constexpr double MINUTES = 300;
  return time >= touched_at + MINUTES;
}

// The time is a parameter because move_on() asks about moments after the last pass, when
// `input.time` is already behind.
bool ContextState::is_watched(double time) const {
  return input.focused && input.window.minimized != true && !is_left_alone(time);
}

double ContextState::looks_closely_until() const {
  constexpr double ATTENTION = 10;
  return touched_at + ATTENTION;
}

bool is_left_alone(const Context& ctx) {
  const ContextState& state = state_of(ctx);
  return state.is_left_alone(state.input.time);
}

bool is_watched(const Context& ctx) {
  const ContextState& state = state_of(ctx);
  return state.is_watched(state.input.time);
}

double looks_closely_until(const Context& ctx) {
  return state_of(ctx).looks_closely_until();
}

void keep_moving(Context& ctx, double first_time, Mover mover) {
  Moving& moving = state_of(ctx).moving;
  // Its time only helps to decide when move_on() is due. That calls every mover whenever anything
  // is due, so a mover may be called before the time it asked for.
  moving.movers.push_back(std::move(mover));
  bring_forward(moving.due, first_time);
}

void paint_moving(Context& ctx, Painter& painter, Pace pace, PoseAt pose_at) {
  if (!painter.visible()) return;
  const double now = ctx.input().time;
  auto [shape, seconds] = pose_at(now);
  const size_t slot = painter.add(std::move(shape));
  ContextState& state = state_of(ctx);
  const auto next = next_pose(state, pace, now, seconds);
  // The shape is already painted for this moment, and without a next pose it stays as it is like
  // any other.
  if (!next) return;
  // The painter fades a shape when it is added, but move_on() puts new poses in place without a
  // painter, so they would show at full strength. A faded shape therefore asks for a whole frame.
  if (painter.opacity() < 1) return ctx.request_redraw_after(*next - now);
  state.moving.shapes.push_back({std::move(pose_at), pace, painter.layer(), slot});
  bring_forward(state.moving.due, next);
}

// If the layers before it end at 5, slot 2 of a layer becomes index 7 of the frame. Slots rise as
// shapes are added, so going through the layers in paint order leaves the indices rising too, as
// tessellate() needs. A shape whose layer isn't painted, or whose slot is beyond the layer's end,
// is dropped.
void ContextState::place_moving_shapes() {
  std::vector<MovingShape> placed;
  size_t begin = 0;
  for (const auto& [layer, end] : layers.painted()) {
    for (MovingShape& shape : moving.shapes) {
      if (shape.layer != layer || begin + shape.slot >= end) continue;
      shape.in_frame = begin + shape.slot;
      placed.push_back(std::move(shape));
    }
    begin = end;
  }
  moving.shapes = std::move(placed);
}

// A moving shape gets a primitive of its own, so that it can be replaced.
std::vector<ClipPrimitive> Context::tessellate(const FrameOutput& frame) {
  Tessellator tessellator = make_tessellator(*state_, frame.pixels_per_point);
  std::vector<ClipPrimitive> primitives;
  size_t done = 0;
  // Handles the still shapes since the last moving one as one run. With three shapes of which the
  // second moves, the runs are 0 to 1 and 2 to 3, with the single primitive between them.
  const auto tessellate_until = [&](size_t end) {
    std::ranges::move(tessellate_shapes(tessellator, std::span(frame.shapes).subspan(done, end - done)),
                      std::back_inserter(primitives));
  };
  for (MovingShape& shape : state_->moving.shapes) {
    if (shape.in_frame >= frame.shapes.size()) break;  // `frame` isn't the last one
    tessellate_until(shape.in_frame);
    shape.primitive = uint32_t(primitives.size());
    primitives.push_back(own_primitive(tessellator, frame.shapes[shape.in_frame]));
    done = shape.in_frame + 1;
  }
  tessellate_until(frame.shapes.size());
  return primitives;
}

std::optional<double> next_movement(const Context& ctx) {
  return state_of(ctx).moving.due;
}

// Moves everything at once, even what isn't due yet, since that costs less than separate pictures.
Movement move_on(Context& ctx, double time, std::span<ClipPrimitive> of_last_frame) {
  ContextState& state = state_of(ctx);
  Moving& moving = state.moving;
  // bring_forward() only ever moves the time closer, so the old one would otherwise stay due for
  // good.
  moving.due.reset();
  for (const Mover& mover : moving.movers) bring_forward(moving.due, mover(ctx, time));

  Movement movement;
  Tessellator tessellator = make_tessellator(state, ctx.pixels_per_point());
  for (const MovingShape& shape : moving.shapes) {
    // The span must be what tessellate() returned for the last frame, since the index was recorded
    // there. The clip of the old primitive is kept; only the shape is new.
    ClipPrimitive& primitive = of_last_frame[shape.primitive];
    Pose pose = shape.at(time);
    primitive = own_primitive(tessellator, {primitive.clip, std::move(pose.shape)});
    movement.replaced.push_back(shape.primitive);
    bring_forward(moving.due, next_pose(state, shape.pace, time, pose.seconds));
  }
  // Taken last, so that what the movers changed above goes out together with the primitives.
  const std::lock_guard lock(state.textures->mutex);
  movement.textures = state.textures->registry.take_delta();
  return movement;
}

}
