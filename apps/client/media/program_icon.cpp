#include "media/program_icon.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/carried.h"
#include "imaging/decode.h"

extern "C" const base::CarriedFile carried_icon_png;

namespace media {
namespace {

using imaging::Picture, toolkit::Vec2;
using Rgb = std::array<uint8_t, 3>;

constexpr Rgb RED{243, 90, 90}, WHITE{255, 255, 255};

// The figures, as the path of a pen over a grid from 0 to 4 across and 0 to 8 down: "xy xy …". At the size of a panel's
// icon they stay readable, unlike a font's figures.
constexpr std::string_view FIGURES[] = {
    "",
    "12 30 38",
    "01 10 30 41 43 08 48",
    "01 10 30 41 43 34 24 34 45 47 38 18 07",
    "38 30 06 46",
    "40 00 04 33 44 47 38 18 07",
    "30 10 02 07 18 38 47 45 34 14 05",
    "00 40 18",
    "14 03 01 10 30 41 43 34 14 05 07 18 38 47 45 34",
    "18 38 46 41 30 10 01 03 14 34 43",
};
constexpr std::string_view PLUS = "04 44 24 22 26";

// A line with round ends. A line without length is a disc.
void paint_stroke(Picture& picture, Vec2 from, Vec2 to, float radius, Rgb colour) {
  const Vec2 way = to - from;
  const float way_squared = std::max(way.x * way.x + way.y * way.y, 1e-6f);
  for (uint32_t y = 0; y < picture.height; ++y) {
    for (uint32_t x = 0; x < picture.width; ++x) {
      const Vec2 here = Vec2{float(x), float(y)} - from;
      const Vec2 off = here - way * std::clamp((here.x * way.x + here.y * way.y) / way_squared, 0.f, 1.f);
      const float covered = std::min(radius + 0.5f - std::sqrt(off.x * off.x + off.y * off.y), 1.f);
      if (covered <= 0) continue;
      uint8_t* const pixel = picture.row(y) + x * 4;
      const float left = pixel[3] / 255.f * (1 - covered), alpha = left + covered;
      for (size_t i = 0; i < 3; ++i) pixel[i] = uint8_t(std::lround((pixel[i] * left + colour[i] * covered) / alpha));
      pixel[3] = uint8_t(std::lround(alpha * 255));
    }
  }
}

// Clears a rim around the badge, since the icon's colour is close to the badge's.
void clear_disc(Picture& picture, Vec2 centre, float radius) {
  for (uint32_t y = 0; y < picture.height; ++y) {
    for (uint32_t x = 0; x < picture.width; ++x) {
      uint8_t& alpha = picture.row(y)[x * 4 + 3];
      alpha = uint8_t(alpha * std::clamp(std::hypot(x - centre.x, y - centre.y) + 0.5f - radius, 0.f, 1.f));
    }
  }
}

void paint_figure(Picture& picture, std::string_view figure, Vec2 centre, float step) {
  const auto point = [&](size_t at) {
    return centre + Vec2{float(figure[at] - '2'), float(figure[at + 1] - '4')} * step;
  };
  for (size_t at = 3; at < figure.size(); at += 3) paint_stroke(picture, point(at - 3), point(at), step * 0.8f, WHITE);
}

}

drawcore::RgbaImage program_icon() {
  const Picture icon = badged_program_icon({});
  return drawcore::RgbaImage::from_unmultiplied({icon.width, icon.height}, icon.rgba);
}

Picture badged_program_icon(Badge badge) {
  constexpr float SIDE = 44, DISC = 0.4375f * SIDE, DOT = 0.1875f * SIDE, GAP = 4;
  Picture icon = imaging::decode(carried_icon_png.text()).value();
  if (!badge.is_shown) return icon;
  const Vec2 centre{float(icon.width) - DISC - 0.5f, float(icon.height) - DISC - 0.5f};
  clear_disc(icon, centre, DISC + GAP);
  paint_stroke(icon, centre, centre, DISC, RED);
  if (badge.count == 0) {
    paint_stroke(icon, centre, centre, DOT, WHITE);
  } else if (badge.count < std::size(FIGURES)) {
    paint_figure(icon, FIGURES[badge.count], centre, 2.7f);
  } else {
    paint_figure(icon, FIGURES[9], centre - Vec2{7, 0}, 2.3f);
    paint_figure(icon, PLUS, centre + Vec2{8, 0}, 2.3f);
  }
  return icon;
}

}
