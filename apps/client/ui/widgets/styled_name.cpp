/*
 * Paints a person's name in their own style, or as a plain line when styles are turned off or the
 * person has none. The constructor of StyledName settles the font, the colours and the effect,
 * then cuts the name to the room. paint lays out the front text first, since its height gives the
 * position, then draws the layers behind it and the front text last. The effect is looked up
 * twice, in main_text for the front and in paint_behind for what lies under it, so a new effect
 * may need a case in both.
 */
#include <algorithm>
#include <cmath>

#include "local/prefs/applied.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/name_tags.h"

// Names in the fonts, colours and effects that people choose for themselves.
namespace ui {

namespace {

using discord::model::DisplayNameStyle;
using drawcore::text::Galley;
using drawcore::text::TextJob;

// Compared with the effect number stored in the style, so the order must not change. An unknown
// number takes the default cases and looks like Solid.
enum Effect : uint32_t { Solid = 1, Gradient, Neon, Toon, Pop, Glow, Cycle, Letters };

// Space between letters as a share of the font size, for the style's fonts from number 3 on.
constexpr float LETTER_SPACING[] = {0.04f, 0, 0, 0.01f, 0.02f, 0.02f, 0, 0.01f, 0, 0.03f, 0, 0.03f};

float letter_spacing(const DisplayNameStyle& style, float size) {
  // For ids below 3 this isn't a usable place, so the id itself is tested before the table is
  // read. Font 3 at size 20 gets 0.04 * 20 = 0.8 between letters.
  const size_t place = style.font_id - 3;
  return style.font_id >= 3 && place < std::size(LETTER_SPACING) ? size * LETTER_SPACING[place] : 0;
}

// The colour at `place`: 0 is the first colour, 1 the second, and so on.
Colour colour_at(std::span<const Colour> colours, float place) {
  // Needs at least one colour.
  if (colours.size() < 2) return colours.front();
  // Stops one before the last colour, so that from + 1 exists. With three colours, 1.25 is a
  // quarter of the way from the second to the third, and 2 gives from 1 with a share of 1, the
  // third itself.
  const size_t from = std::min(size_t(std::max(0.f, place)), colours.size() - 2);
  return colour_math::mix(colours[from], colours[from + 1], place - float(from));
}

// The first colour in four strengths.
struct Shades {
  Colour dark, mid, bright, light;
};

Shades shades_of(Colour colour) {
  const auto [hue, saturation, lightness] = colour_math::rgb_to_hsl(colour_math::channels_of(colour));
  const auto shade = [hue](float s, float l) { return colour_math::opaque(colour_math::hsl_to_rgb({hue, s, l})); };
  // A lightness of 0.5 gives 0.1, 0.2, 0.6 and 0.6. The limits matter near the ends: at 0.2 the
  // middle shade would be 0.08 and is raised to 0.12.
  return {.dark = shade(saturation, 0.2f * lightness),
          .mid = shade(saturation, std::max(0.4f * lightness, 0.12f)),
          .bright = shade(std::min(1.2f * saturation, 1.f), std::min(lightness + 0.1f, 0.6f)),
          .light = shade(saturation, std::min(1.2f * lightness, 1.f))};
}

class StyledName {
 public:
  StyledName(Ui& ui, std::string_view name, const FontSpec& font, const DisplayNameStyle& style, Colour plain,
             float max_width)
      : ui_(ui), font_(font), spacing_(letter_spacing(style, font.size)), effect_(style.effect_id) {
    if (auto family = fonts::name_style_font(style.font_id)) font_.family = *family;
    const bool has_outline = effect_ == Neon || effect_ == Toon || effect_ == Pop;
    for (const uint32_t rgb : style.colors) {
      const Colour colour = colour_math::from_rgb(rgb);
      // With an outline the chosen colours are kept as they are. Without one, the letters must
      // stand out from the background by themselves, so they are made legible.
      colours_.push_back(has_outline ? colour : palette::legible(colour));
    }
    // From here on there is at least one colour, which front() and the division by the count rely
    // on.
    if (colours_.empty()) {
      colours_ = {plain};
      effect_ = Solid;
    }
    // lay_out reads name_, so the whole name has to be in place before it is measured.
    name_ = name;
    // The style's letters are wider than the caller has allowed for.
    const float spaces = lay_out(plain)->rect.width() - caption_size(ui.painter(), name, font_).x;
    // If the styled name measures 100 and the same text without letter spacing 92, the cut is made
    // at max_width - 8. The 8 belongs to the whole name, so a shortened one comes out a little
    // narrower than it could be.
    name_ = cut_to_width(ui, name, font_, max_width - spaces);
  }

  Rect paint(Vec2 left_center) {
    const GalleyRef main = main_text();
    const Vec2 at = left_center - Vec2{0, main->rect.height() / 2};
    paint_behind(at);
    ui_.painter().galley(at, main, colours_.front());
    // Covers the front text alone; rings and the lower copy of Pop may reach beyond it.
    return Rect::from_size(at, main->rect.size());
  }

 private:
  GalleyRef lay_out(Colour colour) const {
    TextJob job{.own_direction = true};
    job.append(name_, 0, {.font = font_, .letter_spacing = spacing_, .colour = colour});
    return ui_.painter().layout(std::move(job));
  }

  GalleyRef lay_out_letters(FunctionRef<Colour(size_t)> colour) const {
    TextJob job{.own_direction = true};
    const std::string_view name = name_;
    for (size_t begin = 0, letter = 0; begin < name.size(); ++letter) {
      // Bytes of the form 10xxxxxx continue a UTF-8 character, so they are kept with the byte
      // before them. Letters are counted by code point: an emoji joined from several takes several
      // colours.
      size_t end = begin + 1;
      while (end < name.size() && (uint8_t(name[end]) & 0xC0) == 0x80) ++end;
      job.append(name.substr(begin, end - begin), 0,
                 {.font = font_, .letter_spacing = spacing_, .colour = colour(letter)});
      begin = end;
    }
    return ui_.painter().layout(std::move(job));
  }

  GalleyRef main_text() {
    const size_t count = colours_.size();
    switch (effect_) {
    case Neon:
    case Pop:
      return lay_out(palette::WHITE);
    case Toon:
      return lay_out(shades_of(colours_.front()).light);
    case Letters:
      // With three colours, the fifth letter has index 4 and takes the second colour.
      return lay_out_letters([&](size_t letter) { return colours_[letter % count]; });
    case Cycle: {
      std::vector<Colour> ring = colours_;
      // The first colour is repeated at the end, so that the last one blends back into it instead
      // of jumping.
      ring.push_back(colours_.front());
      const auto turns = float(count + 1);
      return lay_out_letters([&](size_t letter) {
        // With two colours `turns` is 3: letter 0 has the first colour, letter 3 gets 1.5 / 3 * 2
        // = 1, the second, and letter 6 starts again.
        return colour_at(ring, std::min(std::fmod(0.5f * float(letter), turns) / turns, 1.f) * float(count));
      });
    }
    case Gradient:
    case Glow:
      return with_gradient(lay_out(colours_.front()));
    default:
      return lay_out(colours_.front());
    }
  }

  // From top left to bottom right. The painter is told to fill the letters evenly, without subpixels.
  GalleyRef with_gradient(const GalleyRef& plain) const {
    const auto atlas_width = float(ui_.ctx().fonts().atlas_size()[0]);
    // At least 1, since an empty name would lead to a division by zero.
    const Vec2 size{std::max(plain->rect.width(), 1.f), std::max(plain->rect.height(), 1.f)};
    // A copy, because the colours are written into the vertices and the given layout must stay as
    // it is.
    auto galley = std::make_shared<Galley>(*plain);
    for (auto& row : galley->rows)
      for (auto& vertex : row.mesh.vertices) {
        const Vec2 off = (vertex.pos - size / 2) / (size * 2);
        // Both parts of `off` run from -0.25 to 0.25, so their sum plus a half goes from 0 at the
        // top left to 1 at the bottom right. The first and last tenth keep the end colours, and
        // the middle gives 0.4 / 0.8 = 0.5.
        const float share = std::clamp((off.x + off.y + 0.5f - 0.1f) / 0.8f, 0.f, 1.f);
        vertex.colour = colour_at(colours_, share * float(colours_.size() - 1));
        // The shift and the negative sign are the mark for the painter. abs keeps the sign right
        // if the coordinate was negative already.
        vertex.uv = {vertex.uv.x + 2 * atlas_width, -std::abs(vertex.uv.y)};
      }
    return galley;
  }

  void paint_behind(Vec2 at) {
    const Colour first = colours_.front();
    switch (effect_) {
    case Neon: {
      const GalleyRef glow = lay_out(first);
      // From the widest ring to the narrowest, so the faint copies add up towards the letters and
      // the solid ring lies on top of them.
      paint_ring(at, 3.5f, glow, first.scaled(0.1f));
      paint_ring(at, 2, glow, first.scaled(0.1f));
      paint_ring(at, 1, lay_out(shades_of(first).bright));
      break;
    }
    case Toon: {
      const GalleyRef outline = lay_out(shades_of(first).mid);
      paint_ring(at, 1.6f, outline);
      paint_ring(at, 0.8f, outline);
      break;
    }
    case Pop: {
      // 2.6 at font size 20, and never less than 2.
      const Vec2 down{0, std::max(0.08f * font_.size, 1.f) + 1};
      const GalleyRef outline = lay_out(shades_of(first).dark);
      paint_ring(at + down, 1.2f, outline);
      // The lower copy is finished with its outline and fill before the upper outline covers part
      // of it; the white front text follows in paint.
      ui_.painter().galley(at + down, lay_out(first), first);
      paint_ring(at, 1.2f, outline);
      break;
    }
    case Glow:
      paint_ring(at, 2, lay_out(first), first.scaled(0.12f));
      break;
    default:
      break;
    }
  }

  // Draws eight copies around the position. The diagonal ones are moved by r both ways, so they
  // lie about 1.4 r away. One layout serves them all, so callers make it once.
  void paint_ring(Vec2 at, float r, const GalleyRef& galley, std::optional<Colour> colour = {}) {
    for (const Vec2 to : {Vec2{-r, 0}, {r, 0}, {0, -r}, {0, r}, {-r, -r}, {r, r}, {-r, r}, {r, -r}})
      ui_.painter().galley(at + to, galley, palette::WHITE, colour);
  }

  Ui& ui_;
  std::string name_;
  FontSpec font_;
  float spacing_;
  uint32_t effect_;
  std::vector<Colour> colours_;
};

}

Rect paint_person_name(Ui& ui, Vec2 left_center, std::string_view name, const FontSpec& font, const User& user,
                       Colour colour, float max_width) {
  const auto& style = user.display_name_styles;
  if (!prefs::applied().appearance.name_styles || !style)
    return paint_line(ui, left_center, name, font, colour, max_width);
  // The caller's colour is the fallback for a style without colours.
  return StyledName(ui, name, font, *style, colour, max_width).paint(left_center);
}

}
