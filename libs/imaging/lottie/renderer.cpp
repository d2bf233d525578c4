/*
 * Draws one frame of an animation with cairo. A FramePainter walks the layers from back to front,
 * works out the time, matrix and opacity of each and passes them down to solids, groups of shapes
 * or nested compositions. Points are mapped to pixels before cairo sees them, so its own matrix
 * stays the identity. Mattes and masks are drawn on canvases of their own and then cut the
 * content. A count of layers and a clock are shared by the whole picture; when either runs out,
 * drawing winds down and the picture is thrown away.
 */
#include <algorithm>
#include <charconv>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <limits>

#include <time.h>

#include "imaging/drawings.h"
#include "imaging/lottie/document.h"
#include "imaging/lottie/shapes.h"
#include "imaging/surface.h"

namespace lottie {
namespace {

using imaging::Surface, imaging::SurfacePainter, imaging::Pattern;
using json::Value;

// These bound recursion and loops, since compositions and parents refer to each other by name or
// number and can form circles.
constexpr int DEEPEST_COMPOSITION = 8, LONGEST_FAMILY = 32, DEEPEST_GROUP = 64;
constexpr int MOST_LAYERS = 4000;  // nested compositions multiply them

// The processor time that one picture may take. A small file could take hours, since each colour paints all shapes
// before it.
class Patience {
 public:
  // The clock doesn't go back, so once this is true it stays true, and callers may ask again after
  // drawing to learn whether something was left out.
  bool is_over() const { return used() - begin_ > std::chrono::milliseconds(500); }

 private:
  static std::chrono::nanoseconds used() {
    timespec time{};
    // Counts this thread's work and not its waiting, so a busy machine doesn't make drawings fail.
    // The object must be asked on the thread that made it.
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
  }
  std::chrono::nanoseconds begin_ = used();
};

// A square, transparent at first, and the context that draws on it. The surface must be declared
// first because the painter is created from it.
struct Canvas {
  Surface surface;
  SurfacePainter painter;

  explicit Canvas(uint32_t size)
      : surface(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, int(size), int(size))),
        painter(cairo_create(surface.get())) {}
};

// The item of the list that has the wanted number or name under that key. Null: there is none.
const Value* find_by(const Value& list, const char* key, const Value& wanted) {
  const auto items = list.items();
  const auto found = std::ranges::find_if(items, [&](const Value& item) { return item[key] == wanted; });
  // Points into the list, so it is valid as long as the document is. The first of several matches
  // wins.
  return found == items.end() ? nullptr : &*found;
}

// The time is that of the list the layer stands in, not the layer's own shifted time. The range
// includes "ip" but not "op"; a missing bound leaves that side open.
bool is_visible(const Value& layer, double time) {
  constexpr double EVER = std::numeric_limits<double>::max();
  return layer["ip"].number().value_or(-EVER) <= time && time < layer["op"].number().value_or(EVER) &&
         !layer["hd"].boolean();
}

// Takes a point from the layer through its parents to the space of the list. Parents pass on their
// matrix but not their opacity.
Matrix layer_matrix(const Value& layers, const Value& layer, double time) {
  Matrix matrix = eval_transform(layer["ks"], time).matrix;
  const Value* parent = &layer;
  // The bound ends the walk when layers name each other as parents in a circle.
  for (int generation = 0; generation < LONGEST_FAMILY; ++generation) {
    const Value& number = (*parent)["parent"];
    parent = number.integer() ? find_by(layers, "ind", number) : nullptr;
    if (!parent) break;
    // The parent goes on the left, as it applies after the child.
    matrix = eval_transform((*parent)["ks"], time).matrix * matrix;
  }
  return matrix;
}

// An outline in its own coordinates with the way to pixels. They stay apart because a stroke needs
// the matrix for its width too.
struct Piece {
  Path path;
  Matrix matrix;
};

bool is_finite(const Matrix& matrix, const Path& path) {
  const auto sound = [&](Point point) {
    const Point mapped = matrix.map(point);
    constexpr double FURTHEST = 1e6;  // the painter uses fixed-point numbers
    // Comparisons with NaN are false, so this also refuses points that aren't numbers.
    return std::abs(mapped.x) < FURTHEST && std::abs(mapped.y) < FURTHEST;
  };
  if (const auto* line = std::get_if<Polyline>(&path)) return std::ranges::all_of(*line, sound);
  return std::ranges::all_of(std::get<BezierPath>(path).vertices, [&](const Vertex& vertex) {
    // Tangents are relative to their vertex. The control points they give are checked too, since
    // cairo receives them as well.
    const auto& [at, in, out] = vertex;
    return sound(at) && sound({at.x + in.x, at.y + in.y}) && sound({at.x + out.x, at.y + out.y});
  });
}

// Adds to the painter's current path; the caller fills or strokes it. A piece with one point out
// of range is left out whole.
void add_path(cairo_t* painter, const Piece& piece) {
  if (!is_finite(piece.matrix, piece.path)) return;
  const auto place = [&](Point point, Point offset = {}) {
    return piece.matrix.map({point.x + offset.x, point.y + offset.y});
  };
  if (const auto* line = std::get_if<Polyline>(&piece.path)) {
    // Without this the first line would start at the end of the previous piece and join the two.
    cairo_new_sub_path(painter);
    for (const Point point : *line) cairo_line_to(painter, place(point).x, place(point).y);
    return;
  }
  const auto& [closed, vertices] = std::get<BezierPath>(piece.path);
  if (vertices.size() < 2) return;
  const Point begin = place(vertices[0].position);
  cairo_move_to(painter, begin.x, begin.y);
  // A closed path has one more curve, back to the start: with four vertices i runs to 4, and 4 % 4
  // is vertex 0.
  for (size_t i = 1; i < vertices.size() + closed; ++i) {
    const Vertex &from = vertices[i - 1], &to = vertices[i % vertices.size()];
    const Point first = place(from.position, from.out_tangent), second = place(to.position, to.in_tangent);
    const Point end = place(to.position);
    cairo_curve_to(painter, first.x, first.y, second.x, second.y, end.x, end.y);
  }
  // The curve already ends at the start; closing makes a stroke draw a join there instead of two
  // caps.
  if (closed) cairo_close_path(painter);
}

// Stops may have their own list of opacities after the colours: pairs of a place and a number.
double opacity_at(std::span<const double> pairs, double place) {
  // Fewer than two pairs give no course to follow, so the stops stay opaque.
  if (pairs.size() < 4) return 1;
  for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
    if (pairs[i] < place) continue;
    if (i == 0) return pairs[1];
    const double step = pairs[i] - pairs[i - 2];
    // Between two pairs the opacity changes evenly: for 0, 1, 1, 0 and the place 0.25 it is 0.75.
    return std::lerp(pairs[i - 1], pairs[i + 1], step > 0 ? (place - pairs[i - 2]) / step : 0);
  }
  // Past the last pair its opacity holds. Rounding down to whole pairs ignores a number left over
  // at the end.
  return pairs[(pairs.size() / 2) * 2 - 1];
}

// Numbers hold four per stop, the place and three channels, then the optional opacities. Null
// means there is nothing to paint with.
Pattern gradient(const Value& item, double time, double opacity, const Matrix& matrix) {
  const std::vector<double> numbers = eval_numbers(item["g"]["k"], time);
  const uint64_t count = item["g"]["p"].integer().value_or(0);
  // Dividing the size, rather than multiplying the count, can't overflow when the document claims
  // a huge count. It also keeps the reads below inside the list.
  if (count == 0 || count > numbers.size() / 4) return {};
  const Point start = eval_point(item["s"], time), end = eval_point(item["e"], time);
  // The end point lies on the rim of a radial gradient. The lower bound keeps the circle from
  // shrinking to nothing when both points are equal.
  const double radius = std::max(std::hypot(end.x - start.x, end.y - start.y), 0.01);
  const bool radial = item["t"].integer() == 2u;
  Pattern pattern(radial ? cairo_pattern_create_radial(start.x, start.y, 0, start.x, start.y, radius)
                         : cairo_pattern_create_linear(start.x, start.y, end.x, end.y));
  const auto opacities = std::span(numbers).subspan(count * 4);
  for (size_t i = 0; i < count; ++i) {
    const double* stop = numbers.data() + i * 4;
    const double alpha = std::clamp(opacity * opacity_at(opacities, stop[0]), 0., 1.);
    // A stop with a channel outside 0 to 1 becomes opaque black as a whole, whatever its opacity.
    const bool sound = std::all_of(stop + 1, stop + 4, [](double colour) { return colour >= 0 && colour <= 1; });
    cairo_pattern_add_color_stop_rgba(pattern.get(), std::clamp(stop[0], 0., 1.), sound ? stop[1] : 0,
                                      sound ? stop[2] : 0, sound ? stop[3] : 0, sound ? alpha : 1);
  }
  cairo_matrix_t from_surface;
  // cairo takes the factors column by column, hence ky before kx.
  cairo_matrix_init(&from_surface, matrix.sx, matrix.ky, matrix.kx, matrix.sy, matrix.tx, matrix.ty);
  // A pattern's matrix leads from the surface to the pattern, so it is the inverse: at scale 2,
  // pixel 100 looks up place 50. A matrix that flattens the drawing has no inverse, and nothing is
  // painted.
  if (cairo_matrix_invert(&from_surface) != CAIRO_STATUS_SUCCESS) return {};
  cairo_pattern_set_matrix(pattern.get(), &from_surface);
  return pattern;
}

Pattern solid(const Value& item, double time, double opacity) {
  std::vector<double> colour = eval_numbers(item["c"], time);
  // Colours may come without opacity: 0, 1, 0 becomes 0, 1, 0, 1. Missing channels become 0.
  if (colour.size() < 4) {
    colour.resize(3);
    colour.push_back(1);
  }
  for (double& channel : colour) channel = std::clamp(channel, 0., 1.);
  return Pattern(cairo_pattern_create_rgba(colour[0], colour[1], colour[2], std::min(1., opacity * colour[3])));
}

void stroke(cairo_t* painter, const Value& item, double time, std::span<const Piece> pieces) {
  const uint64_t cap = item["lc"].integer().value_or(0), join = item["lj"].integer().value_or(0);
  cairo_set_line_cap(painter, cap == 2 ? CAIRO_LINE_CAP_ROUND : cap == 3 ? CAIRO_LINE_CAP_SQUARE : CAIRO_LINE_CAP_BUTT);
  cairo_set_line_join(painter, join == 2   ? CAIRO_LINE_JOIN_ROUND
                               : join == 3 ? CAIRO_LINE_JOIN_BEVEL
                                           : CAIRO_LINE_JOIN_MITER);
  cairo_set_miter_limit(painter, item["ml"].number().value_or(4));
  // The width is in the drawing's units, while the path is already in pixels, so it is scaled for
  // each piece below.
  const double width = eval_scalar(item["w"], time, 1);
  for (const Piece& piece : pieces) {
    // The root turns a scale of areas into one of lengths: width 3 with an area scale of 4 gives 6
    // pixels. Pieces may have different matrices, so each is stroked by itself. The lower bound
    // keeps a very thin line from having no width.
    cairo_set_line_width(painter, std::max(width * std::sqrt(std::abs(piece.matrix.area_scale())), 0.01));
    add_path(painter, piece);
    cairo_stroke(painter);
  }
}

// A group paints each of its colours into all shapes before it.
class Group {
 public:
  // Keeps a view of the items, so the document must outlive the group. The transform and the trim
  // are looked up first because they apply to the whole group wherever they stand in the list.
  Group(const Value& items, double time, const Matrix& outer, double opacity, const Trim& inherited, int depth = 0)
      : items_(items.items()), time_(time), depth_(depth) {
    const auto transform = std::ranges::find_if(items_, [](const Value& item) { return item["ty"].text() == "tr"; });
    const Transform own = transform != items_.end() ? eval_transform(*transform, time) : Transform{};
    matrix_ = outer * own.matrix;
    opacity_ = opacity * own.opacity;
    const auto trim = std::ranges::find_if(
        items_, [](const Value& item) { return item["ty"].text() == "tm" && !item["hd"].boolean(); });
    // A trim of its own replaces the inherited one; they aren't combined. read_trim needs time_,
    // which is already set here.
    trim_ = trim != items_.end() ? read_trim(*trim) : inherited;
  }

  // Collects the shapes from first to last, then paints from last to first, so that earlier items
  // end on top. For shape, fill, shape, fill the counts are 0, 1, 1, 2: the last fill paints both
  // shapes, then the first fill paints its one shape over them.
  void draw(cairo_t* painter, const Patience& patience) const {
    std::vector<Piece> pieces;
    std::vector<size_t> before;  // for each item, how many pieces come before it
    for (const Value& item : items_) {
      // Comes before the check for hidden items, because the second loop needs a count at every
      // index.
      before.push_back(pieces.size());
      if (item["hd"].boolean()) continue;
      if (item["ty"].text() == "gr")
        collect_group(item["it"], matrix_, pieces, depth_);
      else if (const auto path = shape_path(item, time_))
        for (Path& part : trimmed(*path, trim_)) pieces.push_back({std::move(part), matrix_});
    }
    for (size_t i = items_.size(); i-- > 0 && !patience.is_over();) {
      const Value& item = items_[i];
      if (item["hd"].boolean()) continue;
      // A group nested too deep goes to paint, which ignores its type.
      if (item["ty"].text() == "gr" && depth_ < DEEPEST_GROUP)
        Group(item["it"], time_, matrix_, opacity_, trim_, depth_ + 1).draw(painter, patience);
      else
        paint(painter, item, std::span(pieces).first(before[i]));
    }
  }

 private:
  // Start and end are percentages, the offset is in degrees. The result starts in 0 to 1 and is at
  // most one round long, so it may end beyond 1: 50, 100 and 90 degrees give 0.75 to 1.25. Start
  // and end may be swapped.
  Trim read_trim(const Value& item) const {
    const double a = eval_scalar(item["s"], time_) / 100, b = eval_scalar(item["e"], time_, 100) / 100;
    const double turned = eval_scalar(item["o"], time_) / 360 + std::min(a, b), start = turned - std::floor(turned);
    return {true, start, std::min(start + std::abs(b - a), start + 1)};
  }

  // Gathers the shapes of a group and of those inside it, without their colours. The temporary
  // Group serves to work out the matrix, so its opacity and trim don't matter.
  void collect_group(const Value& items, const Matrix& outer, std::vector<Piece>& pieces, int depth) const {
    if (depth >= DEEPEST_GROUP) return;
    const Group group(items, time_, outer, 1, {}, depth);
    for (const Value& item : items.items()) {
      if (item["hd"].boolean()) continue;
      if (item["ty"].text() == "gr")
        collect_group(item["it"], group.matrix_, pieces, depth + 1);
      else if (auto path = shape_path(item, time_))
        pieces.push_back({std::move(*path), group.matrix_});
    }
  }

  void paint(cairo_t* painter, const Value& item, std::span<const Piece> pieces) const {
    const std::string_view type = item["ty"].text();
    const bool fills = type == "fl" || type == "gf", strokes = type == "st" || type == "gs";
    const double opacity = opacity_ * eval_scalar(item["o"], time_, 100) / 100;
    // Shapes, transforms and trims come here too and stop at this line, as does a colour with no
    // shape before it.
    if ((!fills && !strokes) || pieces.empty() || opacity <= 0) return;
    // The first letter tells the gradients, gf and gs, from the plain colours, fl and st.
    const Pattern pattern = type[0] == 'g' ? gradient(item, time_, opacity, matrix_) : solid(item, time_, opacity);
    if (!pattern) return;
    // cairo takes its own reference, so the pattern may go at the end of this method.
    cairo_set_source(painter, pattern.get());
    if (strokes) return stroke(painter, item, time_, pieces);
    cairo_set_fill_rule(painter, item["r"].integer() == 2u ? CAIRO_FILL_RULE_EVEN_ODD : CAIRO_FILL_RULE_WINDING);
    // The pieces form one path and are filled at once. The fill rule can then cut one out of
    // another, and overlaps of translucent shapes don't get darker.
    for (const Piece& piece : pieces) add_path(painter, piece);
    cairo_fill(painter);
  }

  std::span<const Value> items_;
  double time_;
  int depth_;
  Matrix matrix_;
  double opacity_;
  Trim trim_;
};

// At what time, where and how opaque a list of layers is drawn.
struct Place {
  double time = 0;
  Matrix matrix;
  double opacity = 1;
  int depth = 0;
};

// Serves for one picture: the count of layers and the clock start with the object and aren't
// reset. It refers to the animation, which must outlive it.
class FramePainter {
 public:
  FramePainter(const Animation& animation, uint32_t size) : animation_(animation), size_(size) {}

  // The layers are drawn from the last to the first, which ends on top.
  void draw_layers(cairo_t* painter, const Value& layers, const Place& place) {
    const auto items = layers.items();
    for (size_t i = items.size(); i-- > 0;) {
      const Value& layer = items[i];
      // A layer with "td" is a matte: it isn't painted in its own right, but read by the layer
      // after it.
      if (layer["td"].integer().value_or(0) != 0 || !is_visible(layer, place.time)) continue;
      // The matte is the item before, so the first layer has none and is drawn plainly even if it
      // asks for one.
      const uint64_t matte = i > 0 ? layer["tt"].integer().value_or(0) : 0;
      if (matte)
        draw_through(painter, layers, layer, items[i - 1], matte, place);
      else
        draw_layer(painter, layers, layer, place);
    }
  }

  // Exactly the permitted number of layers leaves 0, which is fine; one more makes it negative.
  bool gave_up() const { return layers_left_ < 0 || patience_.is_over(); }

 private:
  // Draws the layer and its matte on separate canvases and paints the first through the second.
  // Place is a copy because its opacity changes on the way.
  void draw_through(cairo_t* painter, const Value& layers, const Value& layer, const Value& source, uint64_t kind,
                    Place place) {
    const Canvas matte(size_), content(size_);
    draw_layer(content.painter.get(), layers, layer, place);
    // The content already has the outer opacity; leaving it in the matte would apply it twice.
    place.opacity = 1;
    // A matte out of its time stays transparent, which hides the layer, or shows it whole if the
    // kind is inverted.
    if (is_visible(source, place.time)) draw_layer(matte.painter.get(), layers, source, place);
    // Kinds 3 and 4 go by brightness and the others by opacity; 2 and 4 are inverted.
    const Surface mask = make_mask(matte.surface.get(), kind == 3 || kind == 4, kind == 2 || kind == 4);
    cairo_set_source_surface(painter, content.surface.get(), 0, 0);
    cairo_mask_surface(painter, mask.get(), 0, 0);
  }

  Surface make_mask(cairo_surface_t* matte, bool by_brightness, bool inverted) const {
    // cairo must finish pending drawing before the pixels are read directly, and be told below
    // that they were written.
    cairo_surface_flush(matte);
    Surface mask(cairo_image_surface_create(CAIRO_FORMAT_A8, int(size_), int(size_)));
    for (uint32_t y = 0; y < size_; ++y) {
      const auto* from = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(matte) +
                                                           y * size_t(cairo_image_surface_get_stride(matte)));
      uint8_t* to = cairo_image_surface_get_data(mask.get()) + y * size_t(cairo_image_surface_get_stride(mask.get()));
      for (uint32_t x = 0; x < size_; ++x) {
        const uint32_t pixel = from[x];
        // The weights add up to 256, so white gives 255 after the shift. Colours are stored
        // multiplied by opacity, so half transparent white counts as about half as bright, and an
        // empty pixel as dark.
        const uint32_t light = (54 * (pixel >> 16 & 255) + 183 * (pixel >> 8 & 255) + 19 * (pixel & 255)) >> 8;
        const auto value = uint8_t(by_brightness ? light : pixel >> 24);
        to[x] = inverted ? 255 - value : value;
      }
    }
    cairo_surface_mark_dirty(mask.get());
    return mask;
  }

  // Works out the layer's own time, matrix and opacity, then draws it, through its masks if it has
  // some.
  void draw_layer(cairo_t* painter, const Value& layers, const Value& layer, const Place& outer) {
    // Layers of nested compositions and mattes pass here too, so this one count covers the whole
    // picture.
    if (--layers_left_ < 0 || patience_.is_over()) return;
    const double stretch = layer["sr"].number().value_or(1);
    Place place = outer;
    // From the time of the list to that of the layer: at 30, with a start of 10 and a stretch of
    // 2, it is 10. A stretch that isn't positive counts as 1.
    place.time = (outer.time - layer["st"].number().value_or(0)) / (stretch > 0 ? stretch : 1);
    place.matrix = outer.matrix * layer_matrix(layers, layer, place.time);
    place.opacity *= eval_transform(layer["ks"], place.time).opacity;
    if (place.opacity <= 0) return;

    // A layer without masks gets a single pixel here, which saves clearing a full canvas for
    // nothing.
    const Canvas mask(layer["masksProperties"].items().empty() ? 1 : size_);
    if (!draw_masks(mask.painter.get(), layer, place)) return draw_content(painter, layer, place);
    // The content is completed on its own canvas first, so that the mask cuts the result as a
    // whole.
    const Canvas content(size_);
    draw_content(content.painter.get(), layer, place);
    cairo_set_source_surface(painter, content.surface.get(), 0, 0);
    cairo_mask_surface(painter, mask.surface.get(), 0, 0);
  }

  // False: the layer has no mask that counts.
  bool draw_masks(cairo_t* painter, const Value& layer, const Place& place) const {
    bool any = false;
    for (const Value& mask : layer["masksProperties"].items()) {
      const Value& mode = mask["mode"];
      // A mask without a mode counts as "a"; those with other modes are passed over.
      if (mode.kind() == json::Kind::Text && mode.text() != "a") continue;
      auto outline = eval_shape(mask["pt"], place.time);
      if (!outline || outline->vertices.size() < 2) continue;
      add_path(painter, {std::move(*outline), place.matrix});
      // A new context paints in opaque black, and just the opacity matters for a mask. Several
      // masks add up: the layer shows where at least one covers it.
      cairo_fill(painter);
      any = true;
    }
    return any;
  }

  // The place already includes the layer's own transform. Layers of other types, or without one,
  // draw nothing: a missing type doesn't equal 0.
  void draw_content(cairo_t* painter, const Value& layer, const Place& place) {
    enum : uint64_t { Composition = 0, Solid = 1, Shapes = 4 };
    const auto type = layer["ty"].integer();
    if (type == Solid) draw_solid(painter, layer, place);
    if (type == Shapes) Group(layer["shapes"], place.time, place.matrix, place.opacity, {}).draw(painter, patience_);
    // An asset may contain itself, so the depth has to end the recursion.
    if (type != Composition || place.depth >= DEEPEST_COMPOSITION) return;
    const Value* asset = find_by(animation_.root["assets"], "id", layer["refId"]);
    if (!asset) return;
    Place inner = place;
    ++inner.depth;
    // The property gives seconds and replaces the layer's time: 1.5 at 60 frames a second is frame
    // 90.
    if (!layer["tm"].is_null()) inner.time = eval_scalar(layer["tm"], place.time) * animation_.frame_rate;
    draw_layers(painter, (*asset)["layers"], inner);
  }

  void draw_solid(cairo_t* painter, const Value& layer, const Place& place) const {
    const double width = layer["sw"].number().value_or(0), height = layer["sh"].number().value_or(0);
    std::string_view digits = layer["sc"].text();
    // With no other character the search returns a huge number; the bound then removes the whole
    // text, not more.
    digits.remove_prefix(std::min(digits.find_first_not_of('#'), digits.size()));
    uint32_t colour = 0;
    // The entire text must be hexadecimal; otherwise the colour is black. In "#ff8000" the
    // channels are 255, 128 and 0.
    if (std::from_chars(digits.data(), digits.data() + digits.size(), colour, 16).ptr != digits.data() + digits.size())
      colour = 0;
    const auto channel = [&](int shift) { return double(colour >> shift & 255) / 255; };
    cairo_set_source_rgba(painter, channel(16), channel(8), channel(0), place.opacity);
    cairo_set_fill_rule(painter, CAIRO_FILL_RULE_WINDING);
    // Vertices without tangents make straight sides, and mapping the corners lets the rectangle
    // turn and slant.
    add_path(painter, {BezierPath{true, {{{0, 0}}, {{width, 0}}, {{width, height}}, {{0, height}}}}, place.matrix});
    cairo_fill(painter);
  }

  const Animation& animation_;
  uint32_t size_;
  int layers_left_ = MOST_LAYERS;
  Patience patience_;
};

}

}

// The longer side fills the picture: a drawing of 200 by 100 at size 40 is scaled by 0.2 to 40 by
// 20 pixels. parse lets through positive sizes alone, so the division is sound.
Result<imaging::Picture> imaging::in_module::render(const lottie::Animation& animation, double frame, uint32_t size) {
  const lottie::Canvas canvas(size);
  const double scale = size / std::max(animation.width, animation.height);
  lottie::FramePainter painter(animation, size);
  painter.draw_layers(canvas.painter.get(), animation.root["layers"],
                      {.time = frame, .matrix = {.sx = scale, .sy = scale}});
  // A cairo context keeps its first error and ignores later calls, so one check at the end is
  // enough. gave_up must also be asked after drawing, because a picture cut short looks like a
  // finished one.
  const bool drawn = cairo_status(canvas.painter.get()) == CAIRO_STATUS_SUCCESS;
  if (!drawn || painter.gave_up()) return std::unexpected(base::Error{"could not draw the sticker"});
  return imaging::to_picture(canvas.surface.get());
}
