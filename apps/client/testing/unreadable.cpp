/*
 * Judges the texts of the last drawn frame by replaying its shapes layer by layer in the order of
 * painting. Each row of text becomes a Line, which is checked against its clip, against earlier
 * lines of the same layer, and against the colour beneath its first and last letter. That colour
 * comes from Ground, which visits the shapes painted before and blends those that hit one point.
 * The Checker's list of shapes grows across all layers, while its lines start anew with each
 * layer. Complaints gather in a set, so equal ones are told once.
 */
#include "testing/unreadable.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "drawcore/text/galley.h"
#include "store/store.h"
#include "style/colour_math.h"
#include "style/legible.h"
#include "toolkit/inside.h"

namespace testing {
namespace {

using namespace drawcore::shape;
using drawcore::ClipShape, drawcore::Colour, drawcore::Shape;
using drawcore::text::PlacedGlyph, drawcore::text::Row, drawcore::text::SectionFormat;
using toolkit::Id, toolkit::Rect, toolkit::Vec2;

// The colour painted at one point so far.
struct Ground {
  Vec2 at;
  Colour colour;
  bool is_known = true;     // no picture lies on top
  bool is_covered = false;  // what was there before is hidden

  // An opaque pane makes the colour known again even over a picture; a translucent one over a
  // picture leaves it unknown.
  void put(Colour pane) {
    colour = colour_math::over(pane, colour);
    is_known |= pane.a == 255;
    is_covered |= pane.a == 255;
  }
  void put_picture() {
    is_known = false;
    is_covered = true;
  }

  // Other shapes, such as texts, don't change the ground.
  void operator()(const auto&) {}
  void operator()(const List& list) {
    for (const Shape& shape : list) std::visit(*this, shape.what);
  }
  void operator()(const RectangleSpec& rectangle) {
    if (!rectangle.rect.contains(at)) return;
    rectangle.texture == drawcore::TextureKey{} ? put(rectangle.fill) : put_picture();
  }
  void operator()(const CircleSpec& circle) {
    const Vec2 off = at - circle.center;
    if (off.x * off.x + off.y * off.y <= circle.radius * circle.radius) put(circle.fill);
  }
  void operator()(const PolylineSpec& polygon) {
    bool is_inside = false;
    // Counts the edges to the right of the point; an odd number means inside. In a square from 0
    // to 10, the point (5, 5) has only the edge at x = 10 to its right. Level edges fail the first
    // test, so nothing is divided by zero.
    for (size_t i = 0, last = polygon.points.size() - 1; i < polygon.points.size(); last = i++) {
      const Vec2 a = polygon.points[i], b = polygon.points[last];
      if ((a.y > at.y) != (b.y > at.y) && at.x < (b.x - a.x) * (at.y - a.y) / (b.y - a.y) + a.x) is_inside = !is_inside;
    }
    if (is_inside && polygon.closed) put(polygon.fill);
  }
  void operator()(const drawcore::Mesh& mesh) {
    for (size_t i = 0; i + 2 < mesh.indices.size(); i += 3) {
      const auto& a = mesh.vertices[mesh.indices[i]];
      const auto& b = mesh.vertices[mesh.indices[i + 1]];
      const auto& c = mesh.vertices[mesh.indices[i + 2]];
      const auto side = [&](Vec2 from, Vec2 to) {
        return (to.x - from.x) * (at.y - from.y) - (to.y - from.y) * (at.x - from.x);
      };
      // Each value is twice the signed area of the triangle between the point and one edge.
      // Divided by their sum, they are the weights of the opposite corners and don't depend on the
      // winding: the point is inside if none is negative, and at the centroid each corner's colour
      // counts a third.
      const float ab = side(a.pos, b.pos), bc = side(b.pos, c.pos), ca = side(c.pos, a.pos), all = ab + bc + ca;
      if (all == 0 || ab / all < 0 || bc / all < 0 || ca / all < 0) continue;
      if (mesh.texture != drawcore::TextureKey{}) return put_picture();
      const auto mixed = [&](auto channel) {
        return uint8_t((a.colour.*channel * bc + b.colour.*channel * ca + c.colour.*channel * ab) / all + 0.5f);
      };
      // Only the first triangle that holds the point counts, so a shared edge isn't blended twice.
      return put({mixed(&Colour::r), mixed(&Colour::g), mixed(&Colour::b), mixed(&Colour::a)});
    }
  }
};

struct Line {
  std::string words;
  Rect ink;
  struct End {
    Vec2 middle;
    const SectionFormat* format = nullptr;
  };
  End ends[2];       // at the first and the last letter
  size_t place = 0;  // in the order of all shapes

  bool has_letters() const { return ends[0].format; }
};

// A row's text without icons and the spaces around it.
Line line_of(const TextSpec& text, const Row& row) {
  Line line;
  const PlacedGlyph *first = nullptr, *last = nullptr;
  for (const PlacedGlyph& glyph : row.glyphs) {
    const SectionFormat& format = text.galley->job->sections[glyph.section].format;
    if (glyph.plain || glyph.advance <= 0 || format.room > 0 || format.colour == Colour{}) continue;
    ::text::append_utf8(line.words, glyph.character);
    if (::text::is_white_space(glyph.character)) continue;
    // The ink spans all visible characters, while the ends are taken from letters and digits only:
    // for "(Hi)", the ink includes the brackets, and the colours are checked at H and i. A row
    // without letters or digits is skipped by the caller.
    if (!first || glyph.pos.x < first->pos.x) first = &glyph;
    if (!last || glyph.right() > last->right()) last = &glyph;
    if (!::text::is_letter_or_digit(glyph.character)) continue;
    line.ends[1] = {text.pos + Vec2{glyph.pos.x + glyph.advance / 2, row.rect.center().y}, &format};
    if (!line.has_letters()) line.ends[0] = line.ends[1];
  }
  if (line.has_letters())
    line.ink = Rect{{first->pos.x, row.rect.min.y}, {last->right(), row.rect.max.y}}.moved(text.pos);
  return line;
}

struct Checker {
  SignedIn& client;
  toolkit::Context& ctx = client.screen.ctx();
  const Rect screen = ctx.screen_rect();
  std::vector<ClipShape> below{};  // in the order of painting
  toolkit::LayerId layer{};
  std::vector<Line> lines{};  // of that layer
  std::set<std::string> faults{};

  void complain(const Line& line, std::string_view complaint) {
    faults.insert(fmt::format("{} at {:.0f}, {:.0f}, {:.0f} wide: {}", complaint, line.ink.min.x, line.ink.min.y,
                              line.ink.width(), line.words));
  }

  void look_at(const Shape& shape, const Rect& clip) {
    if (const auto* list = std::get_if<List>(&shape.what))
      for (const Shape& member : *list) look_at(member, clip);
    const auto* text = std::get_if<TextSpec>(&shape.what);
    if (!text || !text->galley || text->opacity <= 0 || text->angle != 0) return;
    for (const Row& row : text->galley->rows)
      if (const Line line = line_of(*text, row); line.has_letters()) look_at(*text, line, clip.intersect(screen));
  }

  void look_at(const TextSpec& text, const Line& line, const Rect& seen) {
    constexpr float SLACK = 1.5f;
    const Rect& ink = line.ink;
    const auto colour_of = [&](const Line::End& end) {
      // The override wins over the section's colour, and the fallback only fills in for the
      // placeholder.
      const Colour own = end.format->colour == drawcore::PLACEHOLDER_COLOUR ? text.fallback : end.format->colour;
      return text.override_colour.value_or(own).scaled(text.opacity);
    };
    // A line that is half scrolled out of sight needn't be readable.
    const bool is_in_sight =
        ink.intersect(seen).positive() && seen.min.y <= ink.center().y && ink.center().y <= seen.max.y;
    if (colour_of(line.ends[0]).a == 0 || !is_in_sight) return;
    // Only the sides count here. If the visible area starts at x = 10, ink from 9 passes, and ink
    // from 8 is cut off.
    if ((ink.min.x < seen.min.x - SLACK || ink.max.x > seen.max.x + SLACK) && !scrolls_sideways(ink))
      complain(line, "cut off");
    for (const Line& other : lines) {
      // The boxes are shrunk first, because neighbouring rows may touch or overlap a little
      // without their letters meeting. Equal words are let through, as when a text is painted
      // twice in one place.
      const Rect both = ink.grown(-1, -ink.height() / 4).intersect(other.ink.grown(-1, -other.ink.height() / 4));
      if (both.positive() && other.words != line.words && !is_covered(other, both.center()))
        complain(line, "lies on \"" + other.words + "\"");
    }
    lines.push_back(line);
    lines.back().ink = ink.intersect(seen);
    // The index that the shape holding this line is about to get in below, so is_covered looks at
    // that shape and the later ones.
    lines.back().place = below.size();
    for (const Line::End& end : line.ends)
      if (seen.contains(end.middle) && !is_disabled(end.middle))
        look_at_colours(line, end, colour_of(end), text.opacity);
  }

  void look_at_colours(const Line& line, const Line::End& end, Colour colour, float opacity) {
    // A contrast of 2.96 would print as 3.0, so with a least contrast of 3 it passes, while 2.94
    // is told.
    constexpr float ROUNDING = 0.05f;
    const Vec2 at = end.middle;
    Ground ground{at, ctx.style().visuals.panel_fill};
    for (const ClipShape& shape : below)
      if (shape.clip.contains(at)) std::visit(ground, shape.shape.what);
    ground.put(end.format->background.scaled(opacity));
    // Over a picture, there is no single colour to compare with.
    if (!ground.is_known) return;
    const Colour ink = colour_math::over(colour, ground.colour);
    const float contrast = palette::contrast(ink, ground.colour);
    if (contrast >= palette::LEAST_CONTRAST - ROUNDING) return;
    const auto hex = [](Colour of) { return fmt::format("#{:02X}{:02X}{:02X}", of.r, of.g, of.b); };
    complain(line, fmt::format("{:.1f}:1 ({} on {})", contrast, hex(ink), hex(ground.colour)));
  }

  // A disabled control needn't be easy to read.
  bool is_disabled(Vec2 at) const {
    return std::ranges::any_of(state_of(ctx).now.widgets, [&](const toolkit::WidgetRecord& widget) {
      return !widget.enabled && widget.layer == layer && widget.covers(at);
    });
  }

  bool is_covered(const Line& line, Vec2 at) const {
    // The starting colour doesn't matter, as only is_covered is read: it needs an opaque pane or a
    // picture over the point, and a translucent pane leaves the line visible.
    Ground ground{at, {}};
    for (size_t i = line.place; i < below.size(); ++i)
      if (below[i].clip.contains(at)) std::visit(ground, below[i].shape.what);
    return ground.is_covered;
  }

  // The cards of boost levels are in a row that scrolls sideways.
  bool scrolls_sideways(const Rect& ink) const {
    return std::ranges::any_of(client.app.store()->guild_order, [&](auto guild) {
      const auto levels = ctx.last_response(Id::of("gp_boost_levels", guild));
      return levels && levels->rect.intersects(ink);
    });
  }
};

}

std::string unreadable_texts(SignedIn& client) {
  Checker checker{client};
  for (const auto& [layer, end] : state_of(client.screen.ctx()).layers.painted()) {
    checker.layer = layer;
    checker.lines.clear();
    for (ClipShape& shape : client.screen.shapes(layer)) {
      checker.look_at(shape.shape, shape.clip);
      checker.below.push_back(std::move(shape));
    }
  }
  std::string all;
  for (const std::string& fault : checker.faults) all += "\n" + fault;
  return all;
}

}
