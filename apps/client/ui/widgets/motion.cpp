/*
 * Moves floating layers by altering the shapes they have already painted. During the frame,
 * request notes how a layer should move. Then run_frame has open_layer copy a visible layer's
 * shapes and change the originals in place. A layer that wasn't stamped with the current frame has
 * gone, and its last copy passes to the closing list, from which close_layer paints it fainter and
 * fainter until its time is up. All of this is kept in one Motions value in the context's data,
 * which stop removes.
 */
#include "ui/widgets/motion.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "local/prefs/applied.h"
#include "toolkit/painter.h"
#include "ui/widgets/layers.h"

namespace ui::motion {

using namespace toolkit;
using drawcore::ClipShape;

namespace {

constexpr size_t MOST_SHAPES = 3000;  // a layer with more of them vanishes at once
constexpr float FILLS_SCREEN = 0.9f;  // of both sides

enum class Curve : uint8_t { EaseOut, Quadratic };

struct Course {
  float scale = 1;  // at the far end of the motion
  double seconds = 0.2;
  Curve curve = Curve::EaseOut;
  bool fades = true;
};

struct LayerMotion {
  Request request;
  Rect rect;
  double since = 0;
  // The frame in which open_layer last stamped the layer. To begin_to_close, any other number
  // means that it has gone.
  uint64_t pass = 0;
  // Copied before the motion changes the shapes, so a layer that closes halfway through its
  // opening starts to fade from full size and opacity. Empty if there were too many shapes.
  std::vector<ClipShape> picture;
};

struct Closing {
  LayerId layer;
  Kind kind{};
  Rect rect;
  double since = 0;
  std::vector<ClipShape> picture;
};

struct Motions {
  std::map<LayerId, Request> requests;
  std::map<LayerId, LayerMotion> layers;
  std::vector<Closing> closing;
  float pixels_per_point = 0;  // for which the pictures were made
};

constexpr Id MOTIONS = Id::of("motions");

bool fills(const Rect& rect, const Rect& screen) {
  return rect.width() >= FILLS_SCREEN * screen.width() && rect.height() >= FILLS_SCREEN * screen.height();
}

Course opening(Kind kind, Order order, bool fills_screen) {
  if (kind == Kind::Slide) return {.fades = false};
  if (kind == Kind::Zoom) return {.scale = 0.7f, .curve = Curve::Quadratic};
  if (fills_screen) return {};
  return {.scale = 0.96f, .seconds = order == Order::Tooltip ? 0.1 : 0.14};
}

Course closing(Kind kind, Order order, bool fills_screen) {
  if (kind == Kind::Slide) return {.seconds = 0.1};
  if (kind == Kind::Zoom) return {.scale = 0.7f, .curve = Curve::Quadratic};
  if (fills_screen) return {.seconds = 0.15};
  return {.seconds = order == Order::Tooltip ? 0.08 : 0.1};
}

// The Bézier curve through (0, 0) and (0.58, 1): fast at first, gentle at the end.
float ease_out(float t) {
  // Time is the curve's horizontal coordinate, so the parameter s that belongs to t is found by
  // halving before the height can be read off. For t = 0.5 the search ends near s = 0.626, which
  // gives about 0.68.
  const auto x = [](float s) { return 3 * (1 - s) * s * s * 0.58f + s * s * s; };
  float low = 0, high = 1, s = t;
  for (int i = 0; i < 16 && std::abs(x(s) - t) >= 0.0001f; ++i) {
    (t > x(s) ? low : high) = s;
    s = (low + high) / 2;
  }
  return 3 * (1 - s) * s * s + s * s * s;
}

// How far a movement has got, from 0 to 1. None: it is over.
std::optional<float> progress(const Course& course, double since, double now) {
  // A Zoom at 0.1 of its 0.2 seconds has t = 0.5 and so has got 1 - 0.5 * 0.5 = 0.75 of the way.
  const float t = std::clamp(float((now - since) / course.seconds), 0.f, 1.f);
  if (t == 1) return {};
  return course.curve == Curve::Quadratic ? 1 - (1 - t) * (1 - t) : ease_out(t);
}

void transform(std::vector<ClipShape>& shapes, float scale, Vec2 translation, float opacity) {
  for (auto& [clip, shape] : shapes) {
    if (opacity < 1) multiply_opacity(shape, opacity);
    if (scale == 1 && translation == Vec2{}) continue;
    // The clip moves along with its shape, which would otherwise be cut off at the old place.
    clip = {clip.min * scale + translation, clip.max * scale + translation};
    shape.scale_translate(scale, translation);
  }
}

// True while the layer is still moving.
bool open_layer(Context& ctx, Motions& motions, const layers::VisibleLayer& layer) {
  std::vector<ClipShape>& shapes = ctx.paint_list(layer.id);
  if (shapes.empty()) return false;  // counts as vanished
  const auto asked = motions.requests.find(layer.id);
  const Request request = asked == motions.requests.end() ? Request{} : asked->second;
  if (request.kind == Kind::Off) {
    // With no entry there is no picture either, so the layer also closes without a fade.
    motions.layers.erase(layer.id);
    return false;
  }

  const double now = ctx.input().time;
  const auto [entry, is_new] = motions.layers.try_emplace(layer.id);
  LayerMotion& motion = entry->second;
  // A frame without a request counts as restart 0, so leaving out a request that had another value
  // starts the opening again too.
  if (is_new || motion.request.restart != request.restart) motion.since = now;
  motion.request = request;
  motion.rect = layer.rect;
  motion.pass = ctx.frame_nr();
  // A layer that opens again while its old picture still fades would otherwise be painted twice.
  std::erase_if(motions.closing, [&](const Closing& closing) { return closing.layer == layer.id; });
  motion.picture.clear();
  if (shapes.size() <= MOST_SHAPES) motion.picture = shapes;

  const Course course = opening(request.kind, layer.id.order, fills(layer.rect, ctx.screen_rect()));
  const auto eased = progress(course, motion.since, now);
  if (!eased) return false;
  const float scale = std::lerp(course.scale, 1.f, *eased);
  const Vec2 offset = request.kind == Kind::Slide ? request.offset * (1 - *eased) : Vec2{};
  // Scaling pulls everything towards the origin, and the translation puts the centre back. For a
  // layer from 0 to 100 at 0.96 it is 50 * 0.04 = 2, so the edges land at 2 and 98.
  transform(shapes, scale, layer.rect.center() * (1 - scale) + offset, course.fades ? *eased : 1);
  return true;
}

// Layers that were shown in the last frame but not in this one begin to fade out.
void begin_to_close(Context& ctx, Motions& motions) {
  std::erase_if(motions.layers, [&](auto& entry) {
    auto& [layer, motion] = entry;
    if (motion.pass == ctx.frame_nr()) return false;
    if (!motion.picture.empty())
      motions.closing.push_back({layer, motion.request.kind, motion.rect, ctx.input().time, std::move(motion.picture)});
    return true;
  });
}

// At another scale there is a new glyph atlas, and the letters of a kept picture would be garbled.
void drop_pictures_of_other_scale(Motions& motions, float pixels_per_point) {
  // The new scale is stored even when it differs, so the pictures are dropped once for each
  // change.
  if (std::exchange(motions.pixels_per_point, pixels_per_point) == pixels_per_point) return;
  motions.closing.clear();
  for (auto& [layer, motion] : motions.layers) motion.picture.clear();
}

// A dialog's own textures, such as a camera's picture, are freed when it closes.
void drop_freed_pictures(Context& ctx, std::vector<ClipShape>& shapes) {
  const drawcore::SharedTextures textures = ctx.textures();
  const std::shared_lock held(textures->mutex);
  std::erase_if(shapes, [&](const ClipShape& clipped) {
    const drawcore::TextureKey key = clipped.shape.texture();
    return key.kind == drawcore::TextureKey::Managed && key.id != 0 && !textures->registry.record(key);
  });
}

// Draws a layer that fades out. False: it is gone.
bool close_layer(Context& ctx, const Closing& closed) {
  const Course course = closing(closed.kind, closed.layer.order, fills(closed.rect, ctx.screen_rect()));
  const auto eased = progress(course, closed.since, ctx.input().time);
  if (!eased) return false;
  // A copy, since transform works in place and the next frame needs the picture unchanged.
  std::vector<ClipShape> shapes = closed.picture;
  drop_freed_pictures(ctx, shapes);
  const float scale = std::lerp(1.f, course.scale, *eased);
  transform(shapes, scale, closed.rect.center() * (1 - scale), 1 - *eased);
  auto& list = ctx.paint_list(closed.layer);
  std::ranges::move(shapes, std::back_inserter(list));
  return true;
}

bool wanted() {
  return prefs::applied().appearance.open_animations && !prefs::applied().reduces_motion();
}

}

void request(Context& ctx, LayerId layer, Request request) {
  if (wanted()) ctx.data().get_or_insert<Motions>(MOTIONS).requests[layer] = request;
}

void stop(Context& ctx) {
  // If motion is wanted again later, the layers then on screen count as new and play their
  // opening.
  ctx.data().remove<Motions>(MOTIONS);
}

void run_frame(Context& ctx) {
  if (!wanted()) return stop(ctx);
  auto& motions = ctx.data().get_or_insert<Motions>(MOTIONS);
  if (ctx.will_discard()) return motions.requests.clear();  // this picture is never seen

  // This has to come before open_layer, whose new pictures already have the new scale and must be
  // kept.
  drop_pictures_of_other_scale(motions, ctx.pixels_per_point());
  bool moves = false;
  for (const auto& layer : layers::visible_layers(ctx)) moves |= open_layer(ctx, motions, layer);
  // By now the layers still shown are stamped. One that has just gone joins the closing list
  // before that is painted, so it doesn't blink for a frame.
  begin_to_close(ctx, motions);
  std::erase_if(motions.closing, [&](const Closing& closed) {
    const bool stays = close_layer(ctx, closed);
    moves |= stays;
    return !stays;
  });
  motions.requests.clear();
  if (moves) ctx.request_redraw();
}

}
