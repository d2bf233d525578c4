/*
 * Lists installed fonts with the character ranges they are used for, and turns rows of these
 * tables into font data and ordered lists. The right-to-left and alphabet tables are handed out as
 * they stand, through spans. other_scripts() hands out pointers to the remaining rows and moves
 * the East Asian ones into the order that suits the CjkScript, which script_for_locale() derives
 * from a locale. load() then describes a single row for the catalog. Everything handed out points
 * into constant tables, so it stays valid for the whole run.
 */
#include "style/fallback_fonts.h"

#include <algorithm>

namespace fonts {
namespace {

// Each of these two macros holds six ranges, which fills Fallback::serves completely. A seventh
// would not compile. They have no outer braces, because each row supplies its own.
#define LATIN {0x20, 0x52F}, {0x1C80, 0x1C8F}, {0x1D00, 0x20CF}, {0x2C60, 0x2C7F}, {0x2DE0, 0x2E5F}, {0xA640, 0xAB6F}
// This range is wide: it covers kana and Hangul as well as Han, and from 0x1F200 on it overlaps
// the symbol and emoji rows. In OTHERS those rows therefore stand before the four CJK rows, so
// that they come first in a list.
#define HAN {0x1100, 0x11FF}, {0x2E80, 0x9FFF}, {0xA960, 0xA97F}, {0xAC00, 0xD7FF}, {0xF900, 0xFFEF}, {0x1F200, 0x3FFFF}

// Rows that belong together share a name and differ in the "#2" suffix, since each file needs a
// key of its own. The Hebrew range ends at 0xFB4F and the Arabic one begins at 0xFB50, so the two
// never compete. The Arabic range stops at 0xFEFE, which leaves out U+FEFF, the byte order mark.
constexpr Fallback ARABIC_AND_HEBREW[] = {
    {"arial-rtl",
     "noto/NotoSansArabicUI-Regular.ttf",
     {{0x600, 0x6FF}, {0x750, 0x77F}, {0x8A0, 0x8FF}, {0xFB50, 0xFEFE}}},
    {"arial-rtl#2", "noto/NotoSansHebrew-Regular.ttf", {{0x590, 0x5FF}, {0xFB1D, 0xFB4F}}}};
// The ranges equal those of the regular table. Change both together, or a character will be
// covered in one weight and not in the other.
constexpr Fallback ARABIC_AND_HEBREW_BOLD[] = {
    {"arial-rtl-bold",
     "noto/NotoSansArabicUI-Bold.ttf",
     {{0x600, 0x6FF}, {0x750, 0x77F}, {0x8A0, 0x8FF}, {0xFB50, 0xFEFE}}},
    {"arial-rtl-bold#2", "noto/NotoSansHebrew-Bold.ttf", {{0x590, 0x5FF}, {0xFB1D, 0xFB4F}}}};
// The ranges of these rows do not overlap: Latin stops at 0x52F where Armenian starts at 0x530,
// and Georgian takes 0x1C90 right after 0x1C8F. Their order among themselves therefore has no
// effect.
constexpr Fallback LATIN_AND_NEIGHBOURS[] = {
    {"segoe-ui", "noto/NotoSans-Regular.ttf", {LATIN}},
    {"segoe-ui#2", "noto/NotoSansArmenian-Regular.ttf", {{0x530, 0x58F}, {0xFB10, 0xFB1C}}},
    {"segoe-ui#3", "noto/NotoSansGeorgian-Regular.ttf", {{0x10A0, 0x10FF}, {0x1C90, 0x1CBF}, {0x2D00, 0x2D2F}}}};
// Armenian and Georgian have no bold row. Bold text reaches their regular rows through the plain
// list that the catalog appends to the bold one.
constexpr Fallback LATIN_BOLD[] = {{"segoe-ui-bold", "noto/NotoSans-Bold.ttf", {LATIN}}};

// The order of the rows matters wherever ranges overlap. U+2200, for example, lies in the ranges
// of the first five rows, and the earlier row comes first in the family's list. The four CJK rows
// must stay next to each other, because other_scripts() sorts a single unbroken run. They share
// one collection file and differ in the face index: 0 Japanese, 1 Korean, 2 Simplified and 3
// Traditional Chinese.
constexpr Fallback OTHERS[] = {
    {"segoe-symbol",
     "noto/NotoSansSymbols-Regular.ttf",
     {{0x20D0, 0x20EF}, {0x2160, 0x2BFF}, {0x1F100, 0x1F1AF}, {0x1F540, 0x1F54F}, {0x1F700, 0x1F77F}}},
    {"segoe-symbol#2",
     "noto/NotoSansSymbols2-Regular.ttf",
     {{0x2010, 0x2BFF}, {0x4DC0, 0x4DFF}, {0x10140, 0x102FF}, {0x1D2E0, 0x1D37F}, {0x1F000, 0x1FBFF}}},
    {"segoe-symbol#3", "noto/NotoSansMath-Regular.ttf", {{0x2030, 0x2BFF}, {0x1D400, 0x1D7FF}, {0x1EE00, 0x1EEFF}}},
    {"segoe-symbol#4", "dejavu/DejaVuSans.ttf", {{0x1D00, 0x2BFF}, {0x1D300, 0x1D7FF}, {0x1F030, 0x1F0DF}}},
    {"segoe-symbol#5",
     "ancient-scripts/Symbola_hint.ttf",
     {{0x2010, 0x2BFF}, {0x10100, 0x102FF}, {0x1D000, 0x1D7FF}, {0x1F000, 0x1FAFF}}},
    {"segoe-emoji", "ancient-scripts/Symbola_hint.ttf", {{0x1F000, 0x1FAFF}}},
    {"yu-gothic", "../opentype/noto/NotoSansCJK-Regular.ttc", {HAN}, 0, CjkScript::Japanese},
    {"malgun", "../opentype/noto/NotoSansCJK-Regular.ttc", {HAN}, 1, CjkScript::Korean},
    {"microsoft-jhenghei", "../opentype/noto/NotoSansCJK-Regular.ttc", {HAN}, 3, CjkScript::TraditionalChinese},
    {"microsoft-yahei", "../opentype/noto/NotoSansCJK-Regular.ttc", {HAN}, 2, CjkScript::SimplifiedChinese},
    {"microsoft-yi-baiti", "noto/NotoSansYi-Regular.ttf", {{0xA000, 0xA4CF}}},
    {"gadugi", "noto/NotoSansCherokee-Regular.ttf", {{0x13A0, 0x13FF}, {0xAB70, 0xABBF}}},
    {"gadugi#2", "noto/NotoSansCanadianAboriginal-Regular.ttf", {{0x1400, 0x167F}, {0x18B0, 0x18FF}}},
    {"gadugi#3", "noto/NotoSansOsage-Regular.ttf", {{0x104B0, 0x104FF}}},
    {"ebrima", "noto/NotoSansEthiopic-Regular.ttf", {{0x1200, 0x139F}, {0x2D80, 0x2DDF}, {0xAB00, 0xAB2F}}},
    {"ebrima#2", "noto/NotoSansNKo-Regular.ttf", {{0x7C0, 0x7FF}}},
    {"ebrima#3", "noto/NotoSansTifinagh-Regular.ttf", {{0x2D30, 0x2D7F}}},
    {"ebrima#4", "noto/NotoSansVai-Regular.ttf", {{0xA500, 0xA62F}}},
    {"ebrima#5", "noto/NotoSansAdlam-Regular.ttf", {{0x1E900, 0x1E95F}}},
    {"ebrima#6", "noto/NotoSansOsmanya-Regular.ttf", {{0x10480, 0x104AF}}},
    {"ebrima#7", "noto/NotoSansBamum-Regular.ttf", {{0xA6A0, 0xA6FF}, {0x16800, 0x16A3F}}},
    {"segoe-ui-historic", "noto/NotoSansRunic-Regular.ttf", {{0x16A0, 0x16FF}}},
    {"segoe-ui-historic#2", "noto/NotoSansGothic-Regular.ttf", {{0x10330, 0x1034F}}},
    {"segoe-ui-historic#3", "noto/NotoSansOldItalic-Regular.ttf", {{0x10300, 0x1032F}}},
    {"segoe-ui-historic#4", "noto/NotoSansOldTurkic-Regular.ttf", {{0x10C00, 0x10C4F}}},
    {"segoe-ui-historic#5", "noto/NotoSansOgham-Regular.ttf", {{0x1680, 0x169F}}},
    {"segoe-ui-historic#6", "noto/NotoSansPhoenician-Regular.ttf", {{0x10900, 0x1091F}}},
    {"segoe-ui-historic#7", "noto/NotoSansCuneiform-Regular.ttf", {{0x12000, 0x1254F}}},
    {"segoe-ui-historic#8", "noto/NotoSansEgyptianHieroglyphs-Regular.ttf", {{0x13000, 0x1342F}}},
    {"segoe-ui-historic#9", "noto/NotoSansLinearB-Regular.ttf", {{0x10000, 0x1013F}}},
    {"segoe-ui-historic#10", "noto/NotoSansOldPersian-Regular.ttf", {{0x103A0, 0x103DF}}},
    {"segoe-ui-historic#11", "noto/NotoSansGlagolitic-Regular.ttf", {{0x2C00, 0x2C5F}, {0x1E000, 0x1E02F}}},
    {"segoe-ui-historic#12", "noto/NotoSansCoptic-Regular.ttf", {{0x3E0, 0x3EF}, {0x2C80, 0x2CFF}, {0x102E0, 0x102FF}}},
    {"segoe-ui-historic#13", "noto/NotoSansDeseret-Regular.ttf", {{0x10400, 0x1044F}}},
    {"segoe-ui-historic#14", "noto/NotoSansShavian-Regular.ttf", {{0x10450, 0x1047F}}},
    {"nirmala-ttf",
     "noto/NotoSansDevanagariUI-Regular.ttf",
     {{0x900, 0x97F}, {0x1CD0, 0x1CFF}, {0xA830, 0xA83F}, {0xA8E0, 0xA8FF}}},
    {"nirmala-ttf#2", "noto/NotoSansBengaliUI-Regular.ttf", {{0x980, 0x9FF}}},
    {"nirmala-ttf#3", "noto/NotoSansGurmukhiUI-Regular.ttf", {{0xA00, 0xA7F}}},
    {"nirmala-ttf#4", "noto/NotoSansGujaratiUI-Regular.ttf", {{0xA80, 0xAFF}}},
    {"nirmala-ttf#5", "noto/NotoSansOriyaUI-Regular.ttf", {{0xB00, 0xB7F}}},
    {"nirmala-ttf#6", "noto/NotoSansTamilUI-Regular.ttf", {{0xB80, 0xBFF}}},
    {"nirmala-ttf#7", "noto/NotoSansTeluguUI-Regular.ttf", {{0xC00, 0xC7F}}},
    {"nirmala-ttf#8", "noto/NotoSansKannadaUI-Regular.ttf", {{0xC80, 0xCFF}}},
    {"nirmala-ttf#9", "noto/NotoSansMalayalamUI-Regular.ttf", {{0xD00, 0xD7F}}},
    {"nirmala-ttf#10", "noto/NotoSansSinhalaUI-Regular.ttf", {{0xD80, 0xDFF}, {0x111E0, 0x111FF}}},
    {"nirmala-ttf#11", "noto/NotoSansOlChiki-Regular.ttf", {{0x1C50, 0x1C7F}}},
    {"nirmala-ttf#12", "noto/NotoSansSoraSompeng-Regular.ttf", {{0x110D0, 0x110FF}}},
    {"nirmala-ttf#13", "noto/NotoSansMeeteiMayek-Regular.ttf", {{0xAAE0, 0xAAFF}, {0xABC0, 0xABFF}}},
    {"himalaya", "noto/NotoSerifTibetan-Regular.ttf", {{0xF00, 0xFFF}}},
    {"tai-le", "noto/NotoSansTaiLe-Regular.ttf", {{0x1950, 0x197F}}},
    {"tai-le#2", "noto/NotoSansNewTaiLue-Regular.ttf", {{0x1980, 0x19DF}}},
    {"mongolian-baiti", "noto/NotoSansMongolian-Regular.ttf", {{0x1800, 0x18AF}, {0x11660, 0x1166F}}},
    {"mongolian-baiti#2", "noto/NotoSansPhagsPa-Regular.ttf", {{0xA840, 0xA87F}}},
    {"leelawadee-ui", "noto/NotoSansThaiUI-Regular.ttf", {{0xE00, 0xE7F}}},
    {"leelawadee-ui#2", "noto/NotoSansLaoUI-Regular.ttf", {{0xE80, 0xEFF}}},
    {"leelawadee-ui#3", "noto/NotoSansKhmerUI-Regular.ttf", {{0x1780, 0x17FF}, {0x19E0, 0x19FF}}},
    {"leelawadee-ui#4", "noto/NotoSansBuginese-Regular.ttf", {{0x1A00, 0x1A1F}}},
    {"sans-serif-collection",
     "noto/NotoSansMyanmarUI-Regular.ttf",
     {{0x1000, 0x109F}, {0xA9E0, 0xA9FF}, {0xAA60, 0xAA7F}}},
    {"sans-serif-collection#2", "noto/NotoSansJavanese-Regular.ttf", {{0xA980, 0xA9DF}}},
    {"sans-serif-collection#3", "noto/NotoSansBalinese-Regular.ttf", {{0x1B00, 0x1B7F}}},
    {"sans-serif-collection#4", "noto/NotoSansSundanese-Regular.ttf", {{0x1B80, 0x1BBF}, {0x1CC0, 0x1CCF}}},
    {"sans-serif-collection#5", "noto/NotoSansCham-Regular.ttf", {{0xAA00, 0xAA5F}}},
    {"sans-serif-collection#6", "noto/NotoSansTaiTham-Regular.ttf", {{0x1A20, 0x1AAF}}},
    {"sans-serif-collection#7", "noto/NotoSansTaiViet-Regular.ttf", {{0xAA80, 0xAADF}}},
    {"sans-serif-collection#8", "noto/NotoSansSyriac-Regular.ttf", {{0x700, 0x74F}}},
    {"sans-serif-collection#9", "noto/NotoSansThaana-Regular.ttf", {{0x780, 0x7BF}}},
    {"sans-serif-collection#10", "noto/NotoSansLisu-Regular.ttf", {{0xA4D0, 0xA4FF}}},
    {"sans-serif-collection#11", "noto/NotoSansMiao-Regular.ttf", {{0x16F00, 0x16F9F}}},
    {"sans-serif-collection#12", "noto/NotoSansTagalog-Regular.ttf", {{0x1700, 0x173F}}},
};

// The CJK rows must be adjacent here too, and they use the same face indices as in OTHERS. There
// are no symbol rows: bold text gets its symbols from the regular fonts further down its list.
constexpr Fallback OTHERS_BOLD[] = {
    {"leelawadee-ui-bold", "noto/NotoSansThaiUI-Bold.ttf", {{0xE00, 0xE7F}}},
    {"nirmala-ttf-bold",
     "noto/NotoSansDevanagariUI-Bold.ttf",
     {{0x900, 0x97F}, {0x1CD0, 0x1CFF}, {0xA830, 0xA83F}, {0xA8E0, 0xA8FF}}},
    {"yu-gothic-bold", "../opentype/noto/NotoSansCJK-Bold.ttc", {HAN}, 0, CjkScript::Japanese},
    {"malgun-bold", "../opentype/noto/NotoSansCJK-Bold.ttc", {HAN}, 1, CjkScript::Korean},
    {"microsoft-jhenghei-bold", "../opentype/noto/NotoSansCJK-Bold.ttc", {HAN}, 3, CjkScript::TraditionalChinese},
    {"microsoft-yahei-bold", "../opentype/noto/NotoSansCJK-Bold.ttc", {HAN}, 2, CjkScript::SimplifiedChinese},
};

#undef LATIN
#undef HAN

bool is_chinese(CjkScript script) {
  return script == CjkScript::TraditionalChinese || script == CjkScript::SimplifiedChinese;
}

// The lowest number comes first.
int cjk_preference(CjkScript wanted, const Fallback* font) {
  if (font->cjk == wanted) return 0;
  // The other Chinese form is a closer substitute than Japanese or Korean. With SimplifiedChinese
  // wanted, its own font gets 0, the Traditional one 1 and the other two 2. With Korean wanted,
  // everything but the Korean font gets 2.
  return is_chinese(wanted) && is_chinese(font->cjk) ? 1 : 2;
}

}

// The header declares these spans extern. Without that, const variables at namespace scope would
// be visible in this source file only.
const std::span<const Fallback> RIGHT_TO_LEFT = ARABIC_AND_HEBREW, RIGHT_TO_LEFT_BOLD = ARABIC_AND_HEBREW_BOLD;
const std::span<const Fallback> ALPHABETS = LATIN_AND_NEIGHBOURS, ALPHABETS_BOLD = LATIN_BOLD;

// Only these exact spellings count. "ja-JP" or a bare "zh" gives None, which leaves the fonts in
// table order.
CjkScript script_for_locale(std::string_view locale) {
  if (locale == "ja") return CjkScript::Japanese;
  if (locale == "ko") return CjkScript::Korean;
  if (locale == "zh-TW") return CjkScript::TraditionalChinese;
  return locale == "zh-CN" ? CjkScript::SimplifiedChinese : CjkScript::None;
}

const char* name_of(CjkScript script) {
  // Indexed by the value of the enum, so the names must follow the order of CjkScript, and a new
  // enumerator needs its name at the same position.
  constexpr const char* NAMES[] = {"the default", "Japanese", "Korean", "Traditional Chinese", "Simplified Chinese"};
  return NAMES[size_t(script)];
}

drawcore::text::FontData Fallback::load() const {
  // Unused places in `serves` are zero, and no row has a range that ends at 0, so the first zero
  // marks the end. The Hebrew row has two ranges and stops at index 2. A row with six finds no
  // zero and uses the whole array.
  const auto* end = std::ranges::find(serves, char32_t(0), &CharRange::last);
  // The ".." in some rows leads out of the truetype directory, so the CJK fonts resolve to
  // /usr/share/fonts/opentype/noto. `file` must be relative, since an absolute path would replace
  // the directory.
  return {.bytes = std::filesystem::path("/usr/share/fonts/truetype") / file,
          .face_index = face,
          .tweak = {.line_gap_factor = cjk == CjkScript::None ? 0 : 0.5f},
          .serves = {serves, end}};
}

std::vector<const Fallback*> other_scripts(CjkScript script, bool bold) {
  std::vector<const Fallback*> fonts;
  // The explicit span gives both branches one type, as the tables differ in length. The loop must
  // take references: the addresses have to be those of the table rows, which outlive the call and
  // which callers can compare.
  for (const Fallback& font : bold ? std::span<const Fallback>(OTHERS_BOLD) : OTHERS) fonts.push_back(&font);
  if (script == CjkScript::None) return fonts;
  const auto is_cjk = [](const Fallback* font) { return font->cjk != CjkScript::None; };
  // Finds the run of CJK rows. Rows before and after it keep their places.
  const auto first = std::ranges::find_if(fonts, is_cjk);
  const auto last = std::find_if_not(first, fonts.end(), is_cjk);
  // A stable insertion sort, since there are only four of them.
  for (auto font = first; font != last; ++font)
    std::rotate(std::upper_bound(first, font, *font,
                                 [&](const Fallback* a, const Fallback* b) {
                                   // Equal preferences keep their table order, because
                                   // upper_bound() places a font behind its equals. For
                                   // SimplifiedChinese the preferences are 2, 2, 1, 0 in table
                                   // order. Traditional moves in front of Japanese and Korean,
                                   // then Simplified moves in front of all, which gives
                                   // Simplified, Traditional, Japanese, Korean.
                                   return cjk_preference(script, a) < cjk_preference(script, b);
                                 }),
                font, font + 1);
  return fonts;
}

}
