#include "ui/embeds/gallery.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "media/image_addresses.h"
#include "media/media_addresses.h"
#include "style/palette.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/pictures.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {
namespace {

constexpr float GAP = 4, RADIUS = 4;

std::vector<Rect> tiles(const Rect& all, size_t count) {
  const Vec2 half = (all.size() - Vec2{GAP, GAP}) / 2;
  const float right = all.min.x + half.x + GAP, below = all.min.y + half.y + GAP;
  const Rect left_half = Rect::from_size(all.min, {half.x, all.height()});
  const Rect right_half = left_half.moved({half.x + GAP, 0});
  const Rect upper_right = Rect::from_size({right, all.min.y}, half),
             lower_right = upper_right.moved({0, half.y + GAP});
  if (count == 2) return {left_half, right_half};
  if (count == 3) return {left_half, upper_right, lower_right};
  return {Rect::from_size(all.min, half), upper_right, Rect::from_size({all.min.x, below}, half), lower_right};
}

// Only the mosaic's own corners are round.
CornerRadii corners_of(const Rect& tile, const Rect& all) {
  const auto radius = [](Vec2 corner, Vec2 outer) {
    return std::abs(corner.x - outer.x) < 0.5f && std::abs(corner.y - outer.y) < 0.5f ? RADIUS : 0;
  };
  return {radius(tile.min, all.min), radius({tile.max.x, tile.min.y}, {all.max.x, all.min.y}),
          radius({tile.min.x, tile.max.y}, {all.min.x, all.max.y}), radius(tile.max, all.max)};
}

void draw_tile(App& app, Ui& ui, const EmbedMedia& media, const Response& tile, const CornerRadii& corners) {
  const Vec2 natural = natural_size(media);
  const float scale = std::max(tile.rect.width() / natural.x, tile.rect.height() / natural.y);
  const std::string address = media::proxy_image_url(media, natural * scale, ui.ctx().pixels_per_point());
  if (ui.is_visible(tile.rect) && !paint_image_fit(ui, tile.rect, media::still_image_url(address), corners))
    ui.painter().rect(tile.rect, corners, palette::faint(15));
  open_on_click(app, ui, tile.describe(WidgetNode::Image, media.url), media);
}

}

std::optional<size_t> draw_gallery(App& app, Ui& ui, std::span<const EmbedMedia* const> pictures, Vec2 size,
                                   Covered covered) {
  const Response all = ui.allocate(size);
  const std::vector<Rect> places = tiles(all.rect, pictures.size());
  std::optional<size_t> uncovered;
  for (size_t i = 0; i < std::min(places.size(), pictures.size()); ++i) {
    const Response tile = ui.interact(places[i], all.id.with("tile", i), Sense::clicks());
    const CornerRadii corners = corners_of(places[i], all.rect);
    if (!covered[i])
      draw_tile(app, ui, *pictures[i], tile, corners);
    else if (draw_spoiler_cover(ui, tile, corners, loaded_address(*pictures[i])))
      uncovered = i;
  }
  return uncovered;
}

}
