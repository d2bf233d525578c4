/*
 * Tests the finished catalog by asking a real font stack for glyphs and looking at which face
 * supplied them. The checks depend on the fallback fonts being installed on the machine, as their
 * files are not carried in the program.
 */
#include <doctest/doctest.h>

#include "base/carried.h"
#include "drawcore/text/font/font_stack.h"
#include "drawcore/text/fonts.h"
#include "style/font_catalog.h"
#include "style/icon_glyphs.h"

extern "C" const base::CarriedFile carried_icon_table;

using drawcore::text::FontFamily;

namespace {

struct Fonts {
  drawcore::text::fonts::Fonts fonts;
  // Without an argument the script is None, and the theme is always empty, so only the program's
  // own choices are tested.
  explicit Fonts(fonts::CjkScript script = {}) : fonts(1, 4096, fonts::build_font_catalog({}, script)) {}

  drawcore::text::font::FontStack::Glyph glyph(std::string_view family, char32_t c) {
    return fonts.font_stack({16, family.empty() ? FontFamily{} : FontFamily::named(family)}).glyph_info(c);
  }
};

}

TEST_CASE("every script is drawn by the face chosen for it") {
  using fonts::CjkScript;
  const struct {
    const char* family;
    char32_t letter;
    const char* face;
    // Comes last and has a default, so that rows can leave it out.
    CjkScript script = CjkScript::None;
  } cases[] = {
      {"", U'a', "gg-sans"},
      {"", U'Ж', "gg-sans"},
      {"", U'ع', "arial-rtl"},
      {"", U'ש', "arial-rtl#2"},
      {"", U'ก', "leelawadee-ui"},
      {"bold", U'a', "gg-sans-heavy"},
      {"bold", U'ก', "leelawadee-ui-bold"},
      {"strong-italic", U'a', "gg-sans-bold-italic"},
      {"dns-3", U'a', "dns-3"},
      {"dns-3", U'Ж', "gg-sans"},
      {"", U'の', "yu-gothic"},
      {"", U'骨', "malgun", CjkScript::Korean},
      {"", U'骨', "microsoft-yahei", CjkScript::SimplifiedChinese},
      {"icons", U'\uE711', "discord-icons"},
      {"icons", U'a', "gg-sans"},
  };
  for (const auto& [family, letter, face, script] : cases) {
    CAPTURE(uint32_t(letter));
    // The script is fixed when a catalog is built, so each case needs its own.
    Fonts fonts(script);
    CHECK(fonts.glyph(family, letter).face->name() == face);
  }
}

TEST_CASE("every icon has a picture of its own size") {
  Fonts fonts;
  std::string_view table = carried_icon_table.text();
  int icons = 0;
  // Finds entries at the start of a line only. The newline in the pattern means that an entry on
  // the very first line would be passed over.
  for (size_t at = table.find("\nU+"); at != table.npos; at = table.find("\nU+", at + 1)) {
    // Skips the three characters of "\nU+" and takes up to five digits. std::stoul stops at the
    // first character that is not hexadecimal, so codes of four digits work as well.
    const auto c = char32_t(std::stoul(std::string(table.substr(at + 3, 5)), nullptr, 16));
    CAPTURE(uint32_t(c));
    const auto glyph = fonts.glyph("icons", c);
    CHECK(glyph.face->name() == "discord-icons");
    CHECK(glyph.info.image.size.x > 4);
    CHECK(glyph.info.image.size.y < 22);
    ++icons;
  }
  // Guards against a table in which nothing matches, where the loop would check nothing and pass.
  CHECK(icons > 100);
  CHECK(fonts::icon_svg("mark_chat_read").contains("<path d=\"M"));
  CHECK(fonts::icon_svg("no such icon").empty());
}

TEST_CASE("a name style without a face of ours has none") {
  CHECK(fonts::name_style_font(3) == FontFamily::named("dns-3"));
  CHECK(!fonts::name_style_font(5));
}
