#include "ui/sidebar/rail_tiles.h"

#include <algorithm>
#include <cmath>

#include "base/text/characters.h"
#include "base/text/utf8.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/rows.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"
#include "ui/widgets/squircle.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::sidebar {
namespace {

constexpr float REACH = 240;  // beyond the visible part; pictures within it are loaded ahead

// The white pill at the rail's left edge grows from unread to hovered to selected.
void paint_pill(Painter& painter, const Rect& place, float half_height) {
  const float middle = place.min.y + TILE / 2;
  painter.rect({{place.min.x - 4, middle - half_height}, {place.min.x + 4, middle + half_height}}, CornerRadii::same(4),
               palette::current().header_primary);
}

char32_t first_character(std::string_view text) {
  return text.empty() ? 0 : text::take_character(text);
}

bool is_glyph(std::string_view label) {
  const char32_t first = first_character(label);
  return first >= 0xE000 && first <= 0xF8FF;
}

void paint_label(Ui& ui, const Rect& tile, std::string_view label, Colour colour) {
  if (label == icons::BUBBLE) return paint_app_logo(ui, Rect::around(tile.center(), {24, 24}), colour);
  const FontSpec font = is_glyph(label) ? fonts::icons(20) : fonts::medium(text::length(label) < 3 ? 16 : 14);
  paint_initials(ui, tile.center(), label, font, colour);
}

// Badges are cut out of their tile.
Colour behind_badge(const Ui& ui, Vec2 at) {
  return theme_surface_colour(ui.ctx(), at, Pane::Overlay, palette::current().bg_tertiary);
}

void paint_voice_badge(Ui& ui, const Rect& tile) {
  constexpr Colour DARK{28, 27, 29, 255};             // in every theme
  const Vec2 center{tile.max.x - 4, tile.min.y + 4};  // doesn't cover the initials
  ui.painter().circle(center, 10, behind_badge(ui, center));
  ui.painter().circle(center, 8, DARK);
  paint_icon(ui.painter(), center, icons::VOICE_CHANNEL, 11, palette::WHITE);
}

void paint_mini_icon(Ui& ui, const Rect& place, const MiniIcon& server) {
  const auto& colours = palette::current();
  if (!server.icon.empty()) {
    paint_image_fit(ui, place, server.icon, CornerRadii::same(place.width() / 2));
    return;
  }
  std::string letter;
  text::append_utf8(letter, first_character(server.initials));
  ui.painter().circle(place.center(), place.width() / 2, colours.bg_primary);
  paint_initials(ui, place.center(), letter, fonts::plain(9), colours.header_primary);
}

}

Rect tile_of(const Rect& place) {
  return Rect::from_size({place.center().x - TILE / 2, place.min.y}, {TILE, TILE});
}

bool is_in_reach(const Ui& ui, Id place) {
  const Rect clip = ui.clip_rect();
  const float top = ui.cursor().y;
  return (top + RAIL_PLACE.y >= clip.min.y - REACH && top <= clip.max.y + REACH) || holds_focus(ui.ctx(), place);
}

Response rail_place(Ui& ui, Id id, Sense sense) {
  const Response place = ui.interact(ui.allocate(RAIL_PLACE).rect, id, sense);
  return place;
}

void paint_rail_tile(Ui& ui, const Response& place, const RailTile& look) {
  const auto& colours = palette::current();
  const Rect tile = tile_of(place.rect);
  const bool lit = look.selected || is_lit(place);
  if (look.icon.empty() || !paint_squircle_image(ui, tile, look.icon)) {
    paint_squircle(ui.painter(), tile, lit ? colours.accent : Colour{29, 27, 26, 46});
    // No initials while a picture is loading: they would only flash up.
    if (look.icon.empty()) paint_label(ui, tile, look.label, lit ? palette::WHITE : colours.text_normal);
  }

  if (const float half = look.selected ? 20 : is_lit(place) ? 10 : look.unread ? 4 : 0; half > 0)
    paint_pill(ui.painter(), place.rect, half);
  paint_count_badge(ui.painter(), tile.max, look.mentions, behind_badge(ui, tile.max));
  if (look.in_voice) paint_voice_badge(ui, tile);
}

void paint_folder_tile(Ui& ui, const Response& place, const FolderTile& look) {
  constexpr float MINI = 15, STEP = 17;
  const Rect tile = tile_of(place.rect);
  paint_squircle(ui.painter(), tile, look.colour.scaled(0.4f));
  for (size_t i = 0; i < std::min<size_t>(look.servers.size(), 4); ++i) {
    const Vec2 corner = tile.min + Vec2{4 + STEP * float(i % 2), 4 + STEP * float(i / 2)};
    paint_mini_icon(ui, Rect::from_size(corner, {MINI, MINI}), look.servers[i]);
  }
  if (is_lit(place) || look.unread) paint_pill(ui.painter(), place.rect, is_lit(place) ? 10 : 4);
  paint_count_badge(ui.painter(), tile.max, look.mentions, behind_badge(ui, tile.max));
}

uint32_t icon_pixels(const Ui& ui, float points) {
  constexpr uint32_t SIZES[] = {16, 20,  22,  24,  28,  32,  40,  44,  48,  56,  60,  64, 80,
                                96, 100, 128, 160, 240, 256, 300, 320, 480, 512, 600, 640};
  const auto wanted = uint32_t(std::lround(points * ui.ctx().pixels_per_point()));
  const auto found = std::ranges::lower_bound(SIZES, wanted);
  return found == std::end(SIZES) ? 1024 : *found;
}

}
