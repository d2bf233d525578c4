#include "testing/unreadable.h"

#include <algorithm>
#include <set>

#include <fmt/format.h>

#include "base/text/utf8.h"
#include "drawcore/text/galley.h"
#include "style/colour_math.h"
#include "style/legible.h"
#include "toolkit/inside.h"

namespace testing {
namespace {

using namespace drawcore::shape;
using drawcore::ClipShape, drawcore::Colour, drawcore::Shape;
using drawcore::text::PlacedGlyph, drawcore::text::Row;
using toolkit::LayerId, toolkit::Rect, toolkit::Vec2;

// What has been painted at one place so far.
struct Ground {
  Vec2 at;
  Colour colour;
  bool is_known = true;  // no picture lies on top

  void put(Colour pane) {
    colour = colour_math::over(pane, colour);
    is_known |= pane.a == 255;
  }
  void put_picture() { is_known = false; }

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
      const float ab = side(a.pos, b.pos), bc = side(b.pos, c.pos), ca = side(c.pos, a.pos), all = ab + bc + ca;
      if (all == 0 || ab / all < 0 || bc / all < 0 || ca / all < 0) continue;
      if (mesh.texture != drawcore::TextureKey{}) return put_picture();
      const auto mixed = [&](auto channel) {
        return uint8_t((a.colour.*channel * bc + b.colour.*channel * ca + c.colour.*channel * ab) / all + 0.5f);
      };
      return put({mixed(&Colour::r), mixed(&Colour::g), mixed(&Colour::b), mixed(&Colour::a)});
    }
  }
};

struct Checker {
  SignedIn& client;
  const Rect screen = client.screen.ctx().screen_rect();
  std::vector<ClipShape> below{};  // in the order of painting
  std::set<std::string> faults{};

  void look_at(const Shape& shape, const Rect& clip, LayerId layer) {
    if (const auto* list = std::get_if<List>(&shape.what))
      for (const Shape& member : *list) look_at(member, clip, layer);
    const auto* text = std::get_if<TextSpec>(&shape.what);
    if (!text || !text->galley || text->opacity <= 0 || text->angle != 0) return;
    for (const Row& row : text->galley->rows) look_at(*text, row, clip, layer);
  }

  void look_at(const TextSpec& text, const Row& row, const Rect& clip, LayerId layer) {
    std::vector<const PlacedGlyph*> letters;  // neither icons nor spaces
    for (const PlacedGlyph& glyph : row.glyphs)
      if (!glyph.plain && glyph.advance > 0 && glyph.character > U' ' && glyph.character != 0xA0)
        letters.push_back(&glyph);
    if (letters.empty()) return;
    const auto [first, last] = std::ranges::minmax(letters, {}, [](const PlacedGlyph* glyph) { return glyph->pos.x; });
    const Rect ink = Rect{{first->pos.x, row.rect.min.y}, {last->right(), row.rect.max.y}}.moved(text.pos);
    const Rect seen = clip.intersect(screen);
    // A line that is half scrolled away is none of them.
    if (!ink.intersect(seen).positive() || ink.center().y < seen.min.y || ink.center().y > seen.max.y) return;
    const auto complain = [&](std::string_view complaint) {
      std::string words;
      for (const PlacedGlyph& glyph : row.glyphs) ::text::append_utf8(words, glyph.character);
      faults.insert(
          fmt::format("{} at {:.0f}, {:.0f}, {:.0f} wide: {}", complaint, ink.min.x, ink.min.y, ink.width(), words));
    };
    constexpr float SLACK = 1.5f;
    if (ink.min.x < seen.min.x - SLACK || ink.max.x > seen.max.x + SLACK) complain("cut off");

    const PlacedGlyph& middle = *letters[letters.size() / 2];
    const Vec2 at = text.pos + Vec2{middle.pos.x + middle.advance / 2, row.rect.center().y};
    if (!seen.contains(at) || is_disabled(at, layer)) return;
    const auto& format = text.galley->job->sections[middle.section].format;
    Ground ground{at, client.screen.ctx().style().visuals.panel_fill};
    for (const ClipShape& shape : below)
      if (shape.clip.contains(at)) std::visit(ground, shape.shape.what);
    ground.put(format.background.scaled(text.opacity));
    if (!ground.is_known) return;
    const Colour own = format.colour == drawcore::PLACEHOLDER_COLOUR ? text.fallback : format.colour;
    const Colour ink_colour = colour_math::over(text.override_colour.value_or(own).scaled(text.opacity), ground.colour);
    const float contrast = palette::contrast(ink_colour, ground.colour);
    if (contrast < palette::LEAST_CONTRAST - 0.05f)
      complain(fmt::format("{:.1f}:1 (#{:02X}{:02X}{:02X} on #{:02X}{:02X}{:02X})", contrast, ink_colour.r,
                           ink_colour.g, ink_colour.b, ground.colour.r, ground.colour.g, ground.colour.b));
  }

  bool is_disabled(Vec2 at, LayerId layer) const {
    return std::ranges::any_of(state_of(client.screen.ctx()).now.widgets, [&](const toolkit::WidgetRecord& widget) {
      return !widget.enabled && widget.layer == layer && widget.covers(at);
    });
  }
};

}

std::string unreadable_texts(SignedIn& client) {
  Checker checker{client};
  for (const auto& [layer, end] : state_of(client.screen.ctx()).layers.painted()) {
    for (ClipShape& shape : client.screen.shapes(layer)) {
      checker.look_at(shape.shape, shape.clip, layer);
      checker.below.push_back(std::move(shape));
    }
  }
  std::string all;
  for (const std::string& fault : checker.faults) all += "\n" + fault;
  return all;
}

}
