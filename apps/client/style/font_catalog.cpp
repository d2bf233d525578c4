/*
 * Builds the font catalog: a map from keys to font data, and for each family a list of keys in
 * order of preference. It starts from the built-in catalog, adds the carried faces and the
 * installed fallbacks, and puts the faces of a theme in front. The lists are copied from one
 * another, so the order of the steps decides which families a later change reaches.
 * name_style_font() gives out names of families that the builder makes from the same table.
 */
#include "style/font_catalog.h"

#include <algorithm>

#include "base/carried.h"
#include "base/log.h"
#include "style/icon_glyphs.h"

extern "C" const base::CarriedFile carried_inter_regular, carried_inter_medium, carried_inter_semibold,
    carried_inter_bold, carried_inter_italic, carried_inter_bolditalic, carried_sora_bold, carried_inter_display_bold,
    carried_inter_display_bolditalic, carried_inter_display_blackitalic, carried_gamaliel, carried_zilla_slab,
    carried_comic_neue, carried_jura, carried_lobster, carried_kaushan, carried_bebas_neue, carried_cherry_bomb,
    carried_chicle, carried_museomoderno, carried_blankenburg, carried_pixelify_sans;

namespace fonts {
namespace {

using drawcore::text::FontCatalog;
using Keys = std::vector<std::string>;

struct Carried {
  const char* key;
  const base::CarriedFile& file;
  float y_offset_factor = 0;
};
const Carried FACES[] = {
    {"gg-sans", carried_inter_regular},
    {"gg-sans-medium", carried_inter_medium},
    {"gg-sans-heavy", carried_inter_semibold},
    {"gg-sans-bold", carried_inter_bold},
    {"gg-sans-italic", carried_inter_italic},
    {"gg-sans-bold-italic", carried_inter_bolditalic},
    {"display", carried_sora_bold},
    // The badges draw these fonts a tenth of their size lower, as another face would need it. The offset undoes that.
    {"ginto-700", carried_inter_display_bold, -0.1f},
    {"ginto-700i", carried_inter_display_bolditalic, -0.1f},
    {"ginto-900i", carried_inter_display_blackitalic, -0.1f},
};

struct NameStyle {
  uint32_t id;
  const base::CarriedFile& file;
};
// The ids have gaps, such as 5, 9 and 11. An id that is not listed has no family, and
// name_style_font() returns nothing for it.
const NameStyle NAME_STYLES[] = {
    {10, carried_gamaliel}, {12, carried_zilla_slab},  {13, carried_comic_neue}, {14, carried_jura},
    {15, carried_lobster},  {16, carried_kaushan},     {17, carried_bebas_neue}, {3, carried_cherry_bomb},
    {4, carried_chicle},    {6, carried_museomoderno}, {7, carried_blankenburg}, {8, carried_pixelify_sans},
};

// DejaVu is only used for symbols: the scripts that it also contains look better in fonts of their own.
constexpr CharRange SIGNS[] = {{0x20, 0x36F}, {0x1D00, 0x2BFF}, {0x1D300, 0x1D7FF}, {0x1F030, 0x1F0DF}};
// Letters and digits lie outside these ranges, so this font is not used for them.
constexpr CharRange EMOJI[] = {{0x2010, 0x2BFF}, {0x1F000, 0x1FAFF}};

// The default FontFamily is what text without a named family uses, so its list is the plain one.
const FontFamily PROPORTIONAL{}, MONOSPACE{FontFamily::Monospace, {}};

// Returns a new list and leaves `others` alone. Later changes to the source list do not reach the
// result.
Keys behind(std::string first, const Keys& others) {
  Keys keys{std::move(first)};
  keys.insert(keys.end(), others.begin(), others.end());
  return keys;
}

// Good for one build, since build() moves the catalog out of the builder.
class CatalogBuilder {
 public:
  FontCatalog build(const ThemeFaces& theme, CjkScript script) {
    catalog_.fonts["Ubuntu-Light"].serves = SIGNS;
    catalog_.fonts["NotoEmoji-Regular"].serves = EMOJI;
    for (const Carried& face : FACES)
      catalog_.fonts[face.key] = {.bytes = face.file.bytes(), .tweak = {.y_offset_factor = face.y_offset_factor}};
    add_text_families(script);
    // Copies, taken before add_theme() puts a theme's faces in front of these lists. The ginto
    // families below thus fall back to the fonts of the program and not to the theme's.
    const Keys strong = family("strong"), strong_italic = family("strong-italic");
    family("display") = behind("display", strong);
    add_theme(theme);
    family("ginto-700") = behind("ginto-700", strong);
    family("ginto-700i") = behind("ginto-700i", strong_italic);
    family("ginto-900i") = behind("ginto-900i", strong_italic);
    for (const NameStyle& style : NAME_STYLES) {
      const std::string key = "dns-" + std::to_string(style.id);
      catalog_.fonts[key] = {.bytes = style.file.bytes()};
      // This runs after add_theme(), so a theme's plain face comes second here, ahead of gg-sans.
      family(key) = behind(key, plain());
    }
    catalog_.fonts["discord-icons"] = icon_font();
    family("icons") = behind("discord-icons", plain());
    // A member is not moved implicitly on return, so without std::move the whole catalog would be
    // copied.
    return std::move(catalog_);
  }

 private:
  Keys& plain() { return catalog_.families[PROPORTIONAL]; }
  Keys& family(std::string_view name) { return catalog_.families[FontFamily::named(name)]; }

  // Adds the fonts to the catalog, and returns their keys.
  Keys load(std::span<const Fallback> fonts) {
    Keys keys;
    for (const Fallback& font : fonts) {
      // A key that is already in the catalog gets its entry replaced, so keys must be unique
      // across all the fallback tables.
      catalog_.fonts[font.key] = font.load();
      keys.push_back(font.key);
    }
    return keys;
  }

  void add_text_families(CjkScript script) {
    // `near` goes ahead of the built-in fonts in the plain list, and `far` goes behind them.
    Keys near = load(RIGHT_TO_LEFT);
    std::ranges::copy(load(ALPHABETS), std::back_inserter(near));
    Keys far;
    for (const Fallback* font : other_scripts(script)) std::ranges::copy(load({font, 1}), std::back_inserter(far));

    // The monospace list keeps its built-in fonts in front and only gains fallbacks.
    Keys& mono = catalog_.families[MONOSPACE];
    for (const Keys& more : {near, far}) mono.insert(mono.end(), more.begin(), more.end());
    // Both of these insert at the front, so gg-sans must come second to end up first. The result
    // is gg-sans, near, built-in fonts, far.
    plain().insert(plain().begin(), near.begin(), near.end());
    plain().insert(plain().begin(), "gg-sans");
    plain().insert(plain().end(), far.begin(), far.end());

    Keys bold{"gg-sans-heavy"};
    for (const auto& fonts : {RIGHT_TO_LEFT_BOLD, ALPHABETS_BOLD})
      std::ranges::copy(load(fonts), std::back_inserter(bold));
    for (const Fallback* font : other_scripts(script, true))
      std::ranges::copy(load({font, 1}), std::back_inserter(bold));
    // Characters without a bold face fall through to the regular fonts. This needs the finished
    // plain list.
    std::ranges::copy(plain(), std::back_inserter(bold));
    family("medium") = behind("gg-sans-medium", plain());
    family("italic") = behind("gg-sans-italic", plain());
    family("strong") = behind("gg-sans-bold", bold);
    family("strong-italic") = behind("gg-sans-bold-italic", bold);
    // Moved last, as the two strong families above are copied from it.
    family("bold") = std::move(bold);
  }

  void add_theme(const ThemeFaces& theme) {
    // These lists must already be filled, or the fonts added later would end up in front of the
    // theme's. Each list is separate, so a theme that sets only the plain face leaves bold and
    // italic text unchanged.
    const std::pair<Keys*, const std::optional<ThemeFace>*> places[] = {
        {&plain(), &theme.plain},
        {&family("medium"), &theme.medium},
        {&family("bold"), &theme.bold},
        {&family("strong"), &theme.strong},
        {&family("italic"), &theme.italic},
        {&family("strong-italic"), &theme.strong_italic},
        {&catalog_.families[MONOSPACE], &theme.code}};
    for (const auto& [keys, face] : places) {
      if (!*face) continue;
      // Path and index together form the key, so a face used in several places shares one entry,
      // and faces of one collection stay apart.
      const std::string key = "theme:" + (*face)->file.string() + "#" + std::to_string((*face)->index);
      catalog_.fonts[key] = {.bytes = (*face)->file, .face_index = (*face)->index};
      // The old fonts stay behind the theme's face for characters that it lacks.
      keys->insert(keys->begin(), key);
    }
  }

  FontCatalog catalog_ = FontCatalog::built_in();
};

}

FontCatalog build_font_catalog(const ThemeFaces& theme, CjkScript script) {
  log::info("talverno::style", "fonts: using the built-in Inter");
  return CatalogBuilder().build(theme, script);
}

std::optional<FontFamily> name_style_font(uint32_t id) {
  if (std::ranges::find(NAME_STYLES, id, &NameStyle::id) == std::end(NAME_STYLES)) return {};
  return FontFamily::named("dns-" + std::to_string(id));
}

}
