/*
 * Lays out a message's pictures and videos as tiles and draws each one. draw_gallery works out how
 * many mosaics the items need, reserves room for all of them at once, and has tiles split that
 * room into one rectangle per item. Each item then becomes a spoiler cover, a video or a clickable
 * picture. Nothing is remembered here about opened spoilers: the index of a clicked cover goes
 * back to the caller.
 */
#include "ui/embeds/gallery.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <vector>

#include "media/image_addresses.h"
#include "media/media_addresses.h"
#include "style/palette.h"
#include "ui/embeds/media_overlays.h"
#include "ui/embeds/pictures.h"
#include "ui/embeds/video_box.h"
#include "ui/widgets/remote_image.h"

namespace ui::embeds {
namespace {

constexpr float GAP = 4, RADIUS = 4;
constexpr size_t LARGEST_MOSAIC = 4;

// Two items get a half each, three get the left half and two quarters, and other counts get the
// four quarters. The result may hold more places than count, so the caller takes as many as it
// needs.
std::vector<Rect> mosaic(const Rect& all, size_t count) {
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

// Returns exactly count places, in item order, which lets draw_gallery index them by item.
std::vector<Rect> tiles(const Rect& all, size_t count, size_t mosaics) {
  const float height = (all.height() + GAP) / float(mosaics);
  std::vector<Rect> tiles;
  for (size_t i = 0; i < mosaics; ++i) {
    // Rounds up what is left over the mosaics that are left, so that the shares stay even. Five
    // items in two mosaics: (5 + 1) / 2 = 3 first, then 2 / 1 = 2, not 4 and a lonely 1.
    const size_t share = (count - tiles.size() + mosaics - i - 1) / (mosaics - i);
    const Rect area = Rect::from_size(all.min + Vec2{0, float(i) * height}, {all.width(), height - GAP});
    std::ranges::copy(mosaic(area, share) | std::views::take(share), std::back_inserter(tiles));
  }
  return tiles;
}

// Only the gallery's own corners are round.
CornerRadii corners_of(const Rect& tile, const Rect& all) {
  // Positions come from float arithmetic, so corners less than half a unit apart count as the
  // same.
  const auto radius = [](Vec2 corner, Vec2 outer) {
    return std::abs(corner.x - outer.x) < 0.5f && std::abs(corner.y - outer.y) < 0.5f ? RADIUS : 0;
  };
  return {radius(tile.min, all.min), radius({tile.max.x, tile.min.y}, {all.max.x, all.min.y}),
          radius({tile.min.x, tile.max.y}, {all.min.x, all.max.y}), radius(tile.max, all.max)};
}

void draw_picture_tile(App& app, Ui& ui, const EmbedMedia& media, const Response& tile, const CornerRadii& corners) {
  const Vec2 natural = natural_size(media);
  // The larger ratio makes the picture cover the tile. A 400 by 200 picture in a 198 by 198 tile
  // gets max(0.495, 0.99), so 396 by 198 is requested and not a blurry 198 by 99.
  const float scale = std::max(tile.rect.width() / natural.x, tile.rect.height() / natural.y);
  const std::string address =
      media::still_image_url(media::proxy_image_url(media, natural * scale, ui.ctx().pixels_per_point()));
  if (ui.is_visible(tile.rect) && !paint_image_fit(ui, tile.rect, address, corners))
    ui.painter().rect(tile.rect, corners, palette::faint(15));
  open_on_click(app, ui, tile.describe(WidgetNode::Image, media.url), media, address);
}

}

std::optional<size_t> draw_gallery(App& app, Ui& ui, std::span<const GalleryItem> items, Vec2 size) {
  // Rounds up, so 5 items need 2 mosaics. With no items it is still 1, which keeps the height
  // positive and the division in tiles valid.
  const size_t mosaics = std::max<size_t>((items.size() + LARGEST_MOSAIC - 1) / LARGEST_MOSAIC, 1);
  const Response all = ui.allocate({size.x, float(mosaics) * (size.y + GAP) - GAP});
  const std::vector<Rect> places = tiles(all.rect, items.size(), mosaics);
  std::optional<size_t> uncovered;
  for (size_t i = 0; i < items.size(); ++i) {
    const auto& [media, is_video, is_covered] = items[i];
    const Id id = all.id.with("tile", i);
    const CornerRadii corners = corners_of(places[i], all.rect);
    // Comes before the video case, so a covered video isn't drawn at all until the caller clears
    // is_covered.
    if (is_covered) {
      const Response cover = ui.interact(places[i], id, Sense::clicks());
      if (draw_spoiler_cover(ui, cover, corners, loaded_address(media))) uncovered = i;
    } else if (is_video) {
      ui.child({.rect = places[i], .id = id}, [&](Ui& ui) { draw_posted_video(app, ui, media, places[i].size()); });
    } else {
      draw_picture_tile(app, ui, media, ui.interact(places[i], id, Sense::clicks()), corners);
    }
  }
  return uncovered;
}

}
