/*
 * Turns drawing calls into shapes at the end of a layer's list, each with the painter's clip and
 * already faded by its opacity. The drawing methods go through add(), which reserves a slot and
 * fills it; callers can also do these two steps apart. An invisible painter adds nothing. Text is
 * laid out by the context's font system and painted as a galley, which is left unchanged when its
 * colour or opacity differs.
 */
#include "toolkit/painter.h"

#include "drawcore/colour.h"
#include "toolkit/inside.h"

namespace toolkit {

using namespace drawcore::shape;
using drawcore::PathStyle;
using drawcore::Shape;

namespace {

void fade(Colour& colour, float by) {
  // The placeholder is recognised by its exact value; scaled, it would be taken for a real colour
  // and no longer be replaced.
  if (colour != drawcore::PLACEHOLDER_COLOUR) colour = colour.scaled(by);
}

void fade(drawcore::LineStyle& line, float by) {
  fade(line.colour, by);
}

void fade(PathStyle& line, float by) {
  if (Colour* plain = std::get_if<Colour>(&line.colour)) return fade(*plain, by);
  // A copy of the pointer, because `line.colour` is overwritten below while the new function still
  // needs the old one. Fading twice nests the functions: 0.5 and 0.5 give 0.25.
  const auto by_position = std::get<std::shared_ptr<const drawcore::ColourByPosition>>(line.colour);
  if (!by_position) return;
  line.colour = std::make_shared<const drawcore::ColourByPosition>([=](const Rect& bounds, Vec2 at) {
    Colour colour = (*by_position)(bounds, at);
    fade(colour, by);
    return colour;
  });
}

// Visits whatever a shape holds. The kinds named here win over the template at the end, which
// serves all others that have a fill and either a `line` or an `outline`. Custom paint isn't
// faded.
struct Fade {
  float by;

  void operator()(std::monostate) const {}
  void operator()(CustomPaint&) const {}
  void operator()(List& list) const {
    for (Shape& shape : list) multiply_opacity(shape, by);
  }
  void operator()(SegmentSpec& segment) const { fade(segment.outline, by); }
  // The galley may be shared with a cache, so the factor is stored beside it and its colours
  // aren't touched.
  void operator()(TextSpec& text) const { text.opacity *= by; }
  void operator()(drawcore::Mesh& mesh) const {
    for (auto& vertex : mesh.vertices) fade(vertex.colour, by);
  }
  void operator()(auto& filled) const {
    fade(filled.fill, by);
    if constexpr (requires { filled.line; })
      fade(filled.line, by);
    else
      fade(filled.outline, by);
  }
};

}

void multiply_opacity(Shape& shape, float by) {
  std::visit(Fade{by}, shape.what);
}

// A wider shadow has rounder corners.
Shape shadow_of(const Rect& rect, const CornerRadii& corners, const Shadow& shadow) {
  // A radius of 8 with a spread of 4 becomes 12. With a spread of -4 the rectangle shrinks, but
  // the radius stays 8.
  const auto grown = [&](float radius) { return radius + std::max(0.f, shadow.spread); };
  return {RectangleSpec{
      .rect = rect.moved(shadow.offset).grown(shadow.spread),
      .corners = {grown(corners.nw), grown(corners.ne), grown(corners.sw), grown(corners.se)},
      .fill = shadow.colour,
      .blur = shadow.blur,
  }};
}

// Creates the layer if there is none. The pointer to it stays valid when more layers are added,
// since they are held one by one on the heap.
Painter::Painter(ContextState& state, LayerId layer, const Rect& clip)
    : state_(&state), target_(&state.layers.at(layer)), layer_(layer), clip_(clip) {}

Painter Painter::with_clip(Rect clip) const {
  Painter other = *this;
  // Replaces the clip instead of intersecting it, so the copy can also paint outside the old one.
  other.clip_ = clip;
  return other;
}

void Painter::set_opacity(float opacity) {
  opacity_ = std::clamp(opacity, 0.f, 1.f);
}

void Painter::multiply_opacity(float by) {
  // The limits apply to the product: 0.5 times 4 gives 1, not 2.
  set_opacity(opacity_ * by);
}

bool Painter::visible() const {
  return opacity_ > 0 && !target_->sizing;
}

size_t Painter::add(Shape shape) {
  const size_t slot = reserve();
  set(slot, std::move(shape));
  return slot;
}

// Keeps a place in the paint order with an empty shape. What is set there later, such as a
// background whose size depends on its contents, still lies below all that was added in between.
size_t Painter::reserve() {
  if (!visible()) return NO_SLOT;
  target_->shapes.push_back({clip_, {}});
  return target_->shapes.size() - 1;
}

void Painter::set(size_t slot, Shape shape) {
  // Also catches the slot that an invisible painter handed out. The clip and opacity used are
  // those of this call, not those at the time of reserve().
  if (slot >= target_->shapes.size() || !visible()) return;
  // Must come before the shape is moved into the list, and sees it unfaded.
  if (state_->lists_texts) state_->list_text(shape, clip_, layer_);
  // Qualified, since the member of the same name would hide the function for shapes.
  if (opacity_ < 1) toolkit::multiply_opacity(shape, opacity_);
  target_->shapes[slot] = {clip_, std::move(shape)};
}

void Painter::rect(Rect rect, CornerRadii corners, Colour fill, LineStyle line) {
  // A colour with an alpha of 0 but other channels above 0 isn't skipped.
  if (fill.a == 0 && fill == Colour{} && line.width <= 0) return;
  add({RectangleSpec{.rect = rect, .corners = corners, .fill = fill, .line = line}});
}

void Painter::shadow(Rect rect, CornerRadii corners, const Shadow& shadow) {
  if (shadow.colour != Colour{}) add(shadow_of(rect, corners, shadow));
}

void Painter::circle(Vec2 center, float radius, Colour fill, LineStyle line) {
  add({CircleSpec{center, radius, fill, line}});
}

void Painter::segment(Vec2 a, Vec2 b, LineStyle line) {
  add({SegmentSpec{a, b, {line.width, line.colour, drawcore::StrokePlacement::Centred}}});
}

void Painter::polyline(std::vector<Vec2> points, LineStyle line) {
  add({PolylineSpec{
      .points = std::move(points),
      .outline = {line.width, line.colour, drawcore::StrokePlacement::Centred},
  }});
}

void Painter::polygon(std::vector<Vec2> points, Colour fill, LineStyle line) {
  add({PolylineSpec{
      .points = std::move(points),
      .closed = true,
      .fill = fill,
      .outline = {line.width, line.colour, drawcore::StrokePlacement::Centred},
  }});
}

void Painter::mesh(drawcore::Mesh mesh) {
  add({std::move(mesh)});
}

void Painter::image(drawcore::TextureKey texture, Rect rect, Rect uv, Colour tint, CornerRadii corners) {
  // A textured rectangle, so that an image can have round corners like any other.
  add({RectangleSpec{.rect = rect, .corners = corners, .fill = tint, .texture = texture, .uv = uv}});
}

Rect Painter::text(Vec2 at, Align2 corner, std::string_view text, const FontSpec& font, Colour colour) {
  // Laid out without a colour, so that the cached galley also serves when the text changes colour under the pointer.
  GalleyRef laid_out;
  if (text.contains('\n')) {
    TextJob job = TextJob::single(std::string(text), font, drawcore::PLACEHOLDER_COLOUR);
    // Lines of different widths line up on the side by which the text is anchored.
    job.align = corner.x;
    laid_out = layout(std::move(job));
  } else {
    laid_out = layout(text, font, drawcore::PLACEHOLDER_COLOUR);
  }
  const Rect box = Rect::anchored(at, laid_out->rect.size(), corner);
  // The galley's own rectangle needn't begin at 0. Anchored by its right edge at 200, a text 50
  // wide has its box at 150; if its rectangle begins at -50, the galley has to be placed at 200 to
  // fill that box.
  galley(box.min - laid_out->rect.min, laid_out, colour);
  return box;
}

void Painter::galley(Vec2 top_left, GalleyRef galley, Colour fallback, std::optional<Colour> override_colour) {
  add({TextSpec{
      .pos = top_left, .galley = std::move(galley), .fallback = fallback, .override_colour = override_colour}});
}

GalleyRef Painter::layout(std::string_view text, const FontSpec& font, Colour colour, float wrap_width) const {
  return state_->font_system().layout_wrapped(text, font, colour, wrap_width);
}

GalleyRef Painter::layout(TextJob job) const {
  return state_->font_system().layout(std::move(job));
}

}
