/*
 * Draws the picker's first page as a scrolling grid of two columns and returns the index of the
 * tile that was clicked in this pass. What the click leads to is left to the caller.
 * draw_gif_topics places the tiles and hands the visible ones to draw_topic, which paints
 * background, picture, tint, outline and name over one another in that order.
 */
#include "ui/expression/gif_home.h"

#include <cmath>

#include "style/fonts.h"
#include "style/palette.h"
#include "ui/expression/gif_tiles.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/shades.h"

namespace ui::expression {
namespace {

constexpr float HEIGHT = 110, GAP = 8;

// A rising line in a frame.
void paint_trend(Painter& painter, Vec2 center) {
  const LineStyle line{1.8f, palette::WHITE};
  painter.rect(Rect::around(center, {16, 14}), CornerRadii::same(3), {}, line);
  painter.polyline({center + Vec2{-5, 3}, center + Vec2{-1.5f, -0.5f}, center + Vec2{1, 2}, center + Vec2{5, -2.5f}},
                   line);
}

void paint_name(Ui& ui, const Rect& rect, const GifTopic& topic) {
  const FontSpec font = fonts::bold(15);
  const float width = std::min(text_width(ui, topic.name, font), rect.width() - 16);
  const bool trending = topic.kind == GifTopic::Trending;
  // The trend icon is 16 wide and centred 16 left of the text, so with its gap it takes 24.
  // Shifting the text by half of that keeps the pair centred: a name 60 wide starts 18 left of the
  // middle and ends 42 right of it, and the icon starts 42 left.
  const Vec2 left = rect.center() + Vec2{(trending ? 12 : 0) - width / 2, 0};
  paint_line(ui, left, topic.name, font, palette::WHITE, width);
  if (trending) paint_trend(ui.painter(), left - Vec2{16, 0});
}

bool draw_topic(Ui& ui, const GifTopic& topic, const Rect& rect, Id id, bool moving) {
  const Colour accent = palette::current().accent;
  const auto corners = CornerRadii::same(6);
  const Response tile = ui.interact(rect, id, Sense::clicks());
  const bool hovered = is_lit(tile), favourites = topic.kind == GifTopic::Favourites;
  ui.painter().rect(rect, corners, palette::faint(20));
  if (!topic.source.empty()) paint_gif(ui, rect, topic.source, topic.still, moving);
  // The tint lies between the picture and the white name, which keeps the name readable. It thins
  // on a lit tile, so that more of the picture shows.
  ui.painter().rect(rect, corners,
                    favourites ? accent.scaled((hovered ? 150.f : 200.f) / 255) : palette::black(hovered ? 90 : 140));
  if (hovered) ui.painter().rect(rect.grown(-1), corners, {}, {2, favourites ? palette::WHITE : accent});
  paint_name(ui, rect, topic);
  return tile.hand().describe(WidgetNode::Button, topic.name).clicked();
}

}

std::optional<size_t> draw_gif_topics(Ui& ui, const Rect& room, std::span<const GifTopic> topics, bool moving) {
  const Id id = Id::of("gif_topics");
  std::optional<size_t> clicked;
  ui.child({.rect = room, .id = id}, [&](Ui& ui) {
    const ScrollArea area{.id = id.with("scroll"), .max_size = room.size(), .shrink_y = false};
    area.show(ui, [&](Ui& ui) {
      const float width = std::floor((room.width() - GAP) / 2);
      // An odd count still needs its last row: 5 topics make 3 rows, 354 high. The whole height is
      // allocated before drawing, so the scroll range doesn't depend on which tiles are skipped.
      const float rows = std::ceil(float(topics.size()) / 2);
      const Vec2 origin = ui.allocate({room.width(), rows * (HEIGHT + GAP)}).rect.min;
      for (size_t i = 0; i < topics.size(); ++i) {
        const Vec2 at{float(i % 2) * (width + GAP), float(i / 2) * (HEIGHT + GAP)};
        const Rect rect = Rect::from_size(origin + at, {width, HEIGHT});
        if (ui.is_visible(rect) && draw_topic(ui, topics[i], rect, id.with(i), moving)) clicked = i;
      }
    });
  });
  return clicked;
}

}
