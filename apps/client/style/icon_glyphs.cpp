/*
 * Composes the icon font from a carried font file and a carried table. Each usable table row
 * becomes a recipe, a list of glyph parts to draw or to cut out, which is then scaled as the row
 * says. The font gets the lookup as a callback, so the table is parsed at the first lookup and not
 * before. The SVG route goes by glyph name straight to the font file and uses no recipes.
 */
#include "style/icon_glyphs.h"

#include <charconv>
#include <unordered_map>

#include "base/carried.h"
#include "base/text/strings.h"
#include "drawcore/text/outline_svg.h"

extern "C" const base::CarriedFile carried_material_icons, carried_icon_table;

namespace fonts {
namespace {

using drawcore::text::GlyphPart;
using drawcore::text::GlyphRecipe;
using toolkit::Vec2;

constexpr float GRID = 24;  // the drawings below depend on it

GlyphPart polygon(GlyphPart::Kind kind, std::vector<Vec2> points) {
  for (Vec2& point : points) point = point / GRID;
  return {.kind = kind, .polygon = std::move(points)};
}

// A line from the upper left to the lower right.
GlyphPart slash(GlyphPart::Kind kind, Vec2 from, Vec2 to, float width) {
  // The factor is the sine of 45 degrees, so the stroke has the wanted width only on a diagonal of
  // that slope. A width of 2 moves each corner by 0.707 in x and in y.
  const float side = width / 2 * 0.70710678f;
  return polygon(kind, {{from.x + side, from.y - side},
                        {to.x + side, to.y - side},
                        {to.x - side, to.y + side},
                        {from.x - side, from.y + side}});
}

GlyphRecipe crown() {
  return {polygon(GlyphPart::Draw, {{3, 8}, {7.5f, 11.5f}, {12, 5}, {16.5f, 11.5f}, {21, 8}, {19.2f, 17}, {4.8f, 17}}),
          polygon(GlyphPart::Draw, {{4.8f, 18.2f}, {19.2f, 18.2f}, {19.2f, 20}, {4.8f, 20}})};
}

// "E0C8"; "F10D/": struck through; "E9EF+E897": the second, small, in an emptied corner of the first; "-": the crown.
GlyphRecipe read_recipe(std::string_view signs) {
  const auto letter = [](std::string_view digits) {
    uint32_t c = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), c, 16);
    return char32_t(c);
  };
  if (signs == "-") return crown();
  GlyphRecipe recipe{{.glyph = letter(signs.substr(0, 4))}};
  if (signs.ends_with('/')) {
    // The cut runs along the upper right side of the stroke and overlaps it slightly, so a clear
    // gap separates the stroke from the rest of the icon.
    recipe.push_back(slash(GlyphPart::Cut, {3.9f, 2.1f}, {21.9f, 20.1f}, 2.6f));
    recipe.push_back(slash(GlyphPart::Draw, {2.4f, 3.6f}, {20.4f, 21.6f}, 2));
  } else if (const size_t plus = signs.find('+'); plus != signs.npos) {
    // These points are in em units already and must not go through polygon(). The area reaches
    // past the top and right edges of the em box, so parts of the first glyph that stick out there
    // vanish too.
    recipe.push_back({.kind = GlyphPart::Cut, .polygon = {{0.54f, -1}, {2, -1}, {2, 0.54f}, {0.54f, 0.54f}}});
    recipe.push_back({.glyph = letter(signs.substr(plus + 1)), .scale = {0.56f, 0.56f}, .offset = {0.5f, -0.03f}});
  }
  return recipe;
}

// Scales around the middle of the em box. A negative scale also mirrors left and right.
void resize(GlyphRecipe& recipe, float scale) {
  const Vec2 by{scale, std::abs(scale)};
  for (GlyphPart& part : recipe) {
    // The added term keeps the middle in place: at scale 0.5 an offset of 0 becomes 0.25, and the
    // glyph fills 0.25 to 0.75. At -1 the x offset becomes 1, so x turns into 1 - x.
    part.offset = part.offset * by + (Vec2{1, 1} - by) / 2;
    part.scale = part.scale * by;
  }
}

std::unordered_map<char32_t, GlyphRecipe> read_table() {
  enum Column { CodePoint, Meaning, FontFile, Signs, GlyphName, Scale, Count };
  std::unordered_map<char32_t, GlyphRecipe> recipes;
  for (const std::string_view line : text::split(carried_icon_table.text(), '\n')) {
    const std::vector<std::string_view> columns = text::split(line, '\t');
    if (columns.size() < Count || !columns[CodePoint].starts_with("U+")) continue;
    uint32_t c = 0;
    std::from_chars(columns[CodePoint].data() + 2, columns[CodePoint].data() + columns[CodePoint].size(), c, 16);
    float scale = 1;
    // An empty or unreadable scale leaves the 1 from above.
    std::from_chars(columns[Scale].data(), columns[Scale].data() + columns[Scale].size(), scale);
    GlyphRecipe recipe = read_recipe(columns[Signs]);
    resize(recipe, scale);
    // If a code point occurs twice, the first row wins.
    recipes.emplace(c, std::move(recipe));
  }
  return recipes;
}

const GlyphRecipe* icon_recipe(char32_t c) {
  // The map doesn't change after it is built, so the returned pointers stay valid.
  static const std::unordered_map<char32_t, GlyphRecipe> recipes = read_table();
  const auto recipe = recipes.find(c);
  return recipe == recipes.end() ? nullptr : &recipe->second;
}

}

drawcore::text::FontData icon_font() {
  return {.bytes = carried_material_icons.bytes(), .recipe = icon_recipe};
}

std::string icon_svg(std::string_view name) {
  return drawcore::text::outline_svg(carried_material_icons.bytes(), name, GRID);
}

}
