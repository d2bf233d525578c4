/*
 * Turns badges written as text into pixels. A design is a grid of 16 by 16 letters with a recipe
 * of colours, some of which follow the two colours that a guild may choose. design_of parses the
 * carried file on first use, palette_of works out the recipe, and badge_image samples the grid at
 * the wanted size. paint_tag_badge keeps the results as textures, so a look is computed again only
 * after the cache was emptied.
 */
#include "ui/server_tag/badge_art.h"

#include <algorithm>
#include <array>
#include <cassert>
#include <cmath>
#include <map>
#include <sstream>
#include <tuple>
#include <vector>

#include "base/carried.h"
#include "style/palette.h"

extern "C" const base::CarriedFile carried_tag_badges;

namespace ui::server_tag {
namespace {

constexpr int CELLS = 16;  // along a side

struct Design {
  std::string name, emoji, recipe;
  std::string cells;  // row after row; "a" is the recipe's first colour, "." none
};

const Design* design_of(uint8_t badge) {
  static const std::vector<Design> designs = [] {
    std::vector<Design> all;
    std::istringstream file{std::string(carried_tag_badges.text())};
    for (std::string line; std::getline(file, line);) {
      if (line.empty() || line.starts_with('#')) continue;
      // A line with a blank starts a design: name, emoji, recipe. A line without one is a row of
      // cells for the latest design, so a heading must come before its rows.
      const size_t blank = line.find(' ');
      if (blank == line.npos) {
        all.back().cells += line;
        continue;
      }
      const size_t next = line.find(' ', blank + 1);
      all.push_back({line.substr(0, blank), line.substr(blank + 1, next - blank - 1), line.substr(next + 1), {}});
    }
    assert(all.size() == BADGE_COUNT);
    return all;
  }();
  // The list is static and never changes after parsing, so the pointer stays valid.
  return badge < designs.size() ? &designs[badge] : nullptr;
}

using Rgb = std::array<double, 3>;  // 0 to 255

// 0x32a070 gives 50, 160, 112.
Rgb rgb_of(uint32_t number) {
  return {double(number >> 16 & 255), double(number >> 8 & 255), double(number & 255)};
}

Rgb mix(const Rgb& from, const Rgb& to, double share) {
  return {std::lerp(from[0], to[0], share), std::lerp(from[1], to[1], share), std::lerp(from[2], to[2], share)};
}

Rgb rounded(const Rgb& colour) {
  return {std::round(colour[0]), std::round(colour[1]), std::round(colour[2])};
}

// Relative luminance as WCAG defines it, from 0 for black to 1 for white. The channels are made
// linear before they are weighted.
double luminance(const Rgb& colour) {
  const auto linear = [](double byte) {
    const double share = byte / 255;
    return share <= 0.03928 ? share / 12.92 : std::pow((share + 0.055) / 1.055, 2.4);
  };
  return 0.2126 * linear(colour[0]) + 0.7152 * linear(colour[1]) + 0.0722 * linear(colour[2]);
}

// The colour of that luminance on the line from black through `colour` to white.
Rgb with_luminance(const Rgb& colour, double wanted) {
  constexpr int HALVINGS = 20;
  // Luminance only rises from black to the colour and on to white, so halving the right one of the
  // two stretches closes in on the wanted value. Twenty halvings leave about a millionth of the
  // stretch, far below one step of a channel.
  const bool is_darker = wanted < luminance(colour);
  Rgb dark = is_darker ? rgb_of(0) : colour, light = is_darker ? colour : rgb_of(0xFFFFFF);
  for (int i = 0; i < HALVINGS; ++i) {
    const Rgb middle = mix(dark, light, 0.5);
    (wanted < luminance(middle) ? light : dark) = middle;
  }
  return mix(dark, light, 0.5);
}

// The head of tag_badges.txt explains the entries.
Rgb colour_of(std::string entry, const BadgeColours& colours, const std::vector<Rgb>& earlier) {
  // An entry without a colon is just a hex colour. "m:0:1:0.25" is read as the numbers 0, 1 and
  // 0.25: a quarter of the way from the first colour to the second.
  const char kind = entry.contains(':') ? entry.front() : 0;
  std::ranges::replace(entry, ':', ' ');
  std::istringstream numbers(kind ? entry.substr(1) : entry);
  if (kind == 'm') {
    size_t from = 0, to = 0;
    double share = 0;
    numbers >> from >> to >> share;
    return mix(earlier[from], earlier[to], share);
  }
  double own_luminance = 0, weight = 0;
  uint32_t own = 0;
  if (kind) numbers >> own_luminance >> weight;
  // Hex is switched on only now, after the decimal numbers before it have been read.
  numbers >> std::hex >> own;
  const auto chosen = kind == 'p' ? colours.primary : kind == 's' ? colours.secondary : std::nullopt;
  if (!chosen) return rgb_of(own);
  // Keeps the chosen hue but not its full brightness. With an own luminance of 0.2, a chosen one
  // of 0.6 and a weight of 0.25, the result has 0.3.
  return with_luminance(rgb_of(*chosen), std::lerp(own_luminance, luminance(rgb_of(*chosen)), weight));
}

// Entries are worked out in order, and a mix can refer only to colours before it. Those are
// already rounded when it reads them.
std::vector<Rgb> palette_of(const Design& design, const BadgeColours& colours) {
  std::vector<Rgb> palette;
  std::istringstream recipe(design.recipe);
  for (std::string entry; std::getline(recipe, entry, ',');)
    palette.push_back(rounded(colour_of(entry, colours, palette)));
  return palette;
}

// The mean of the cells below `area`, each by how much of it they cover.
Colour sample(const Design& design, const std::vector<Rgb>& palette, const Rect& area) {
  Rgb sum{};
  double covered = 0;
  // Starts at the cell that holds the area's corner. The test against CELLS keeps rounding at the
  // far edge from reading past the grid.
  for (int row = int(area.min.y); row < CELLS && float(row) < area.max.y; ++row)
    for (int column = int(area.min.x); column < CELLS && float(column) < area.max.x; ++column) {
      const char cell = design.cells[size_t(row * CELLS + column)];
      if (cell == '.') continue;
      const Rect part = area.intersect(Rect::from_size({float(column), float(row)}, {1, 1}));
      // At 32 pixels an area lies within one cell, whose share is 1. At 8 pixels it spans four
      // cells with 0.25 each.
      const double share = part.width() * part.height() / (area.width() * area.height());
      for (size_t channel = 0; channel < 3; ++channel) sum[channel] += palette[size_t(cell - 'a')][channel] * share;
      covered += share;
    }
  const auto byte = [](double value) { return uint8_t(std::min(value + 0.5, 255.0)); };
  // The sums aren't divided by `covered`, so the colour is premultiplied: white over half the area
  // gives 128 in all four channels.
  return {byte(sum[0]), byte(sum[1]), byte(sum[2]), byte(255 * covered)};
}

struct Textures {
  std::map<std::tuple<uint8_t, BadgeColours, uint32_t>, drawcore::OwnedTexture> by_look;
};

}

void paint_tag_badge(Ui& ui, const Rect& rect, uint8_t badge, const BadgeColours& colours, float opacity) {
  constexpr size_t MOST_TEXTURES = 300;  // dragging in the colour picker makes some in every frame
  if (badge >= BADGE_COUNT || !ui.is_visible(rect)) return;
  const float scale = ui.ctx().pixels_per_point();
  // 16 points at a scale of 1.5 make 24 pixels. At least 1, because badge_image divides by it.
  const auto side_px = uint32_t(std::max(1.f, std::round(rect.width() * scale)));
  auto& textures = ui.data().get_or_insert<Textures>(Id::of("tag_badges")).by_look;
  // Emptied before the lookup, since clearing would destroy the texture that the reference below
  // points to.
  if (textures.size() > MOST_TEXTURES) textures.clear();
  drawcore::OwnedTexture& texture = textures[{badge, colours, side_px}];
  if (!texture) texture = ui.ctx().make_texture("tag-badge", badge_image(badge, colours, side_px));
  // Moved to whole screen pixels, or the finished image would be blurred: at a scale of 2, 10.3
  // becomes 10.5.
  const Vec2 on_pixel{std::round(rect.min.x * scale) / scale, std::round(rect.min.y * scale) / scale};
  ui.painter().image(texture.key(), Rect::from_size(on_pixel, rect.size()), {{0, 0}, {1, 1}},
                     palette::WHITE.scaled(opacity));
}

std::string_view badge_name(uint8_t badge) {
  const Design* design = design_of(badge);
  return design ? std::string_view(design->name) : "";
}

std::string_view badge_emoji(uint8_t badge) {
  const Design* design = design_of(badge);
  return design ? std::string_view(design->emoji) : "";
}

bool has_second_colour(uint8_t badge) {
  const Design* design = design_of(badge);
  // Only an entry of kind "s" reads the secondary colour, so the recipe itself tells.
  return design && design->recipe.contains("s:");
}

drawcore::RgbaImage badge_image(uint8_t badge, const BadgeColours& colours, uint32_t side_px) {
  const Design* design = design_of(badge);
  if (!design) return {};
  const std::vector<Rgb> palette = palette_of(*design, colours);
  // The side of one pixel measured in cells: 0.5 for an image of 32 pixels.
  const float step = float(CELLS) / float(side_px);
  drawcore::RgbaImage image{side_px, side_px, {}};
  for (uint32_t y = 0; y < side_px; ++y)
    for (uint32_t x = 0; x < side_px; ++x)
      image.pixels.push_back(sample(*design, palette, Rect::from_size(Vec2{float(x), float(y)} * step, {step, step})));
  return image;
}

}
