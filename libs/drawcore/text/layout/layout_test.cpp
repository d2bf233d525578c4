/*
 * Checks the layout of text from the outside: a case builds a TextJob or a plain string, lets
 * Fonts lay it out and looks at the rows of the Galley that comes back. Most comparisons go
 * through strings: to_text gives the glyphs in the order they are stored, which is reading order,
 * and as_seen first sorts them as they stand on the screen. Widths at which a row must break are
 * often measured with the same fonts. Later cases cover cursors, caches, the atlas and broken
 * input.
 */
#include <algorithm>
#include <cmath>
#include <random>

#include <doctest/doctest.h>
#include <unicode/ubidi.h>
#include <unicode/unistr.h>

#include "drawcore/text/fonts.h"

using namespace drawcore;
using namespace drawcore::text;

namespace {

constexpr Colour INK{255, 255, 255, 255};

// The test framework makes a new fixture for each case, so no galley or atlas is left from the
// case before. At one pixel per point, points and pixels are the same numbers.
struct TextFixture {
  fonts::Fonts fonts{1, 4096, FontCatalog::built_in()};

  std::shared_ptr<const Galley> wrap(std::string_view text, float width) {
    return fonts.layout_wrapped(text, {16}, INK, width);
  }
  // Measured without rounding, because callers derive from it the width at which the next letter
  // no longer fits.
  float width(std::string_view text) {
    TextJob job = TextJob::single(std::string(text), {16}, INK);
    job.round = false;
    return fonts.layout(job)->rect.width();
  }
};

std::string to_text(std::span<const PlacedGlyph> glyphs) {
  icu::UnicodeString characters;
  for (const PlacedGlyph& glyph : glyphs) characters.append(UChar32(glyph.character));
  std::string text;
  return characters.toUTF8String(text);
}

// The rows, with a bar between them.
std::string to_text(const Galley& galley) {
  std::string text;
  for (const Row& row : galley.rows) text += (&row == &galley.rows[0] ? "" : "|") + to_text(row.glyphs);
  return text;
}

// From left to right, without glyphs of no width.
std::vector<PlacedGlyph> as_seen(const Row& row) {
  std::vector<PlacedGlyph> glyphs = row.glyphs;
  // The sort below isn't stable, so a mark at the same x as a letter could land on either side of
  // it.
  std::erase_if(glyphs, [](const PlacedGlyph& glyph) { return glyph.advance <= 0; });
  std::ranges::sort(glyphs, {}, [](const PlacedGlyph& glyph) { return glyph.pos.x; });
  return glyphs;
}

}

TEST_CASE_FIXTURE(TextFixture, "rows end where a reader expects it") {
  const struct {
    const char* text;
    const char* fits;  // the widest first row
    const char* rows;
  } cases[] = {
      {"hello world", "hello w", "hello |world"},
      {"say hello world", "say hello", "say hello |world"},
      {"a\n\nb", "a", "a||b"},
      {"one-two", "one-t", "one-|two"},
      {"aaaaaa", "aaa", "aaa|aaa"},
      {"日本語、日本", "日本語", "日本|語、日|本"},
      {"ภาษาไทยง่าย", "ภาษาไท", "ภาษา|ไทย|ง่าย"},
      {"中文，中文", "中文", "中|文，|中文"},
      {"中「中文", "中「", "中|「中|文"},
      {"", "a", ""},
  };
  for (const auto& [text, fits, rows] : cases) {
    INFO(std::string(text));
    // Leaves between one and two points to spare behind `fits`. For "one-two", "one-t" fits and
    // the next letter overflows; the row then goes back to the dash, which is a better place to
    // end than the middle of a word.
    TextJob job = TextJob::single(text, {16}, INK, std::ceil(width(fits)) + 1);
    // Makes find_end take the latest good place. Without it a row could end earlier, at the end of
    // a phrase, which the next case checks.
    job.fills_rows = true;
    CHECK(to_text(*fonts.layout(job)) == rows);
  }
}

TEST_CASE_FIXTURE(TextFixture, "a heading in Japanese isn't broken within a phrase that ends near the edge") {
  const struct {
    const char* text;
    const char* fits;  // the widest first row
    const char* rows;
  } cases[] = {
      {"別の検索をお試しください。", "別の検索をお試しくださ", "別の検索を|お試しください。"},
      {"名を入力してください", "名を入力してくだ", "名を入力してくだ|さい"},  // no row is left almost empty
      {"メッセージの共有先を選んで", "メッセージの共有先を選", "メッセージの共有先を|選んで"},
      {"アプリが見つかりません", "アプリが見つ", "アプリが|見つかりませ|ん"},
      {"无法加载消息，请重试", "无法加载消息，请重", "无法加载消息，|请重试"},
      {"この操作は取り消せません", "この操作は取り消", "この操作は|取り消せません"},
      {"服务器设置", "服务器", "服务器|设置"},
  };
  for (const auto& [text, fits, rows] : cases) {
    INFO(std::string(text));
    // An earlier phrase end wins if it is at most 10 letters back and fills a third of the row. In
    // the second text that end is behind "名を", two signs in a row about eight wide, so the latest
    // place is taken instead.
    CHECK(to_text(*wrap(text, std::ceil(width(fits)) + 1)) == rows);
  }
}

TEST_CASE_FIXTURE(TextFixture, "a text that goes on behind a full row begins the next one with its first word") {
  TextJob job = TextJob::single(" or two", {16}, INK, 100);
  // The row is already used up to its edge at 100. The space may hang over that edge and is a good
  // place to end, so the first row holds just the space and "or" begins the next one.
  job.sections.front().leading = 100;
  CHECK(to_text(*fonts.layout(job)) == " |or two");
}

TEST_CASE_FIXTURE(TextFixture, "letters that hold room stay together, in their order") {
  TextJob job{.max_width = 70};
  // The six characters of a section share one room of 30 points. Two sections take 60 of the 70
  // points; a third would reach 90. No row may end between letters of the same room.
  for (int i = 0; i < 4; ++i) job.append("<:a:1>", 0, {.font = {16}, .room = 30});
  const auto galley = fonts.layout(job);
  CHECK(to_text(*galley) == "<:a:1><:a:1>|<:a:1><:a:1>");
  CHECK(galley->rows[0].rect.width() == 60);
}

// Sections in brackets are objects.
TEST_CASE_FIXTURE(TextFixture, "names, code and pictures are single signs in a text that runs from the right") {
  const struct {
    std::vector<const char*> sections;
    const char* seen;
  } cases[] = {
      {{"אב ", "[@Ben]", " גד"}, "דג @Ben בא"},   {{"אב ", "[ls -l]", " גד"}, "דג ls -l בא"},
      {{"ab ", "[@גד]", " cd"}, "ab דג@ cd"},     {{"אב ", "[@Ben]", "[@Dan]", " גד"}, "דג @Dan@Ben בא"},
      {{"אב ", "[x\u2067y]", " cd"}, "בא xy cd"},
  };
  for (const auto& [sections, seen] : cases) {
    INFO(std::string(seen));
    TextJob job;
    uint32_t objects = 0;
    for (std::string_view section : sections) {
      const bool is_object = section.starts_with('[');
      if (is_object) section = section.substr(1, section.size() - 2);
      // Zero means that a section is no object, so the numbers start at 1. Each object gets its
      // own: @Ben and @Dan touch, but stay two signs and are seen as "@Dan@Ben" in a row of
      // Hebrew.
      job.append(section, 0, {.font = {16}, .object = is_object ? ++objects : 0});
    }
    CHECK(to_text(as_seen(fonts.layout(job)->rows[0])) == seen);
  }
}

TEST_CASE_FIXTURE(TextFixture, "the sign of a name stays before it among words that run the other way") {
  TextJob job = TextJob::single("אב @ben, #news גד", {16}, INK);
  job.own_direction = true;
  CHECK(to_text(as_seen(fonts.layout(job)->rows[0])) == "דג @ben, #news בא");
  // Here the @ stands inside a word and not at its start, so it stays directly behind "ben", and
  // only the Hebrew letters after it are reversed.
  CHECK(to_text(as_seen(fonts.layout_unwrapped("mail ben@אב", {16}, INK)->rows[0])) == "mail ben@בא");
}

TEST_CASE_FIXTURE(TextFixture, "rows begin below each other to the third of a pixel, wherever the text was broken") {
  std::string text;
  // Each word is one letter longer than the one before, so the words begin at varying fractions of
  // a pixel in the unbroken line.
  for (int i = 0; i < 12; ++i) text += "Hi" + std::string(size_t(i), 'i') + " ";
  const auto galley = wrap(text, width("Hiiiiiiiiiiiii"));
  REQUIRE(galley->rows.size() > 5);
  for (const Row& row : galley->rows) {
    CHECK(row.glyphs[0].pos.x == 0);
    // The same column in the atlas means the same picture of the H. A row that kept the fraction
    // it had in the unbroken line could show a picture drawn for another third of a pixel.
    CHECK(row.glyphs[0].image.min[0] == galley->rows[0].glyphs[0].image.min[0]);
  }
}

TEST_CASE_FIXTURE(TextFixture, "letters of several fonts can share a baseline") {
  TextJob job;
  job.append("words", 0, {.font = {16}, .line_height = 22, .align = toolkit::Align::Center});
  // The second font differs in size and family, so its own ascent would put its baseline
  // elsewhere. It is given the ascent of the first font, with the same line height and alignment.
  job.append("code", 0,
             {.font = {14, {.kind = FontFamily::Monospace}},
              .line_height = 22,
              .align = toolkit::Align::Center,
              .ascent = fonts.ascent({16})});
  const Row row = fonts.layout(job)->rows[0];
  CHECK(row.glyphs.front().pos.y == row.glyphs.back().pos.y);
}

TEST_CASE_FIXTURE(TextFixture, "letters that stand together have one box, in whichever order they are read") {
  std::vector<toolkit::Rect> boxes;
  const Row& row = fonts.layout_unwrapped("ab אב cde גד 12", {16}, INK)->rows[0];
  row.add_boxes(0, row.glyphs.size(), {}, boxes);
  // Two Hebrew words are stored against the order on the screen, yet the whole row leaves no gap,
  // so its boxes have to merge into one.
  CHECK(boxes.size() == 1);
  boxes.clear();
  // The first letter of the Hebrew word stands at its right end. The second letter lies between it
  // and the space and isn't selected, so two separate boxes are needed.
  row.add_boxes(0, 4, {}, boxes);  // "ab" and the first letter of the word behind it
  CHECK(boxes.size() == 2);
}

TEST_CASE_FIXTURE(TextFixture, "marks of direction take no room and leave the letters around them where they are") {
  CHECK(width("to \u2068Tom\u2069 now") == width("to Tom now"));
}

TEST_CASE_FIXTURE(TextFixture, "the first letter of what somebody wrote says from which side its rows begin") {
  TextJob job = TextJob::single("שלום Ben, יום טוב.", {16}, INK);
  // Without own_direction the row runs from the left even though it begins with Hebrew, so the
  // full stop is at the right end. With it, the same stop is at the left end.
  CHECK(to_text(as_seen(fonts.layout(job)->rows[0])) == "םולש Ben, בוט םוי.");
  job.own_direction = true;
  CHECK(to_text(as_seen(fonts.layout(job)->rows[0])) == ".בוט םוי ,Ben םולש");

  job.max_width = width("שלום Ben, יום");
  const auto galley = fonts.layout(job);
  REQUIRE(galley->rows.size() == 2);
  // The front glyph is the first one read, so in these rows it is the rightmost. Its right edge
  // has to match in both rows; the left edges differ with the length of the rows.
  CHECK(std::abs(galley->rows[0].glyphs.front().right() - galley->rows[1].glyphs.front().right()) < 0.5f);
  job.max_rows = 1;
  // The overflow sign comes last in reading order, which is the left end of a row that runs from
  // the right.
  CHECK(to_text(as_seen(fonts.layout(job)->rows[0])).starts_with("…"));
}

TEST_CASE_FIXTURE(TextFixture, "a row ends beside an object, and within it only where it is longer than a row") {
  const SectionFormat letters{.font = {16}}, name{.font = {16}, .object = 1, .stays_whole = true};
  TextJob job{.max_width = width("see Ann B")};
  job.append("see", 0, letters);
  job.append("Ann Bo", 0, name);
  job.append(", ok", 0, letters);
  // The name fits into a row but not behind "see", so the row ends before it, without any space
  // there. The comma may not start a row and stays with the name.
  CHECK(to_text(*fonts.layout(job)) == "see|Ann Bo, |ok");
  // Now the name alone is wider than a row. Once "see" has its own row, the space within the name
  // is the best place left.
  job.max_width = width("Ann B");
  CHECK(to_text(*fonts.layout(job)) == "see|Ann |Bo, |ok");
}

TEST_CASE_FIXTURE(TextFixture, "a text that is cut ends with the overflow sign, within its width") {
  TextJob job = TextJob::single("The quick brown fox jumps over the lazy dog", {16}, INK, 100);
  job.max_rows = 1;
  const auto galley = fonts.layout(job);
  REQUIRE(galley->rows.size() == 1);
  CHECK(galley->elided);
  CHECK(to_text(*galley).ends_with("…"));
  CHECK(galley->rect.max.x <= 100);
  // The lower bound catches a cut that throws away more text than the sign needs: at least 80 of
  // the 100 points must be filled.
  CHECK(galley->rect.max.x > 80);
}

TEST_CASE_FIXTURE(TextFixture, "right-to-left words are read from the right, and brackets open towards their text") {
  const auto galley = fonts.layout_unwrapped("(ab שלום (12) cd", {16}, INK);
  const std::vector<PlacedGlyph> seen = as_seen(galley->rows[0]);
  CHECK(to_text(seen) == "(ab )12( םולש cd");
  // seen[4] is the closing bracket of "(12)", which stands to the left of the number and so has to
  // look like an opening one. Its picture is compared with that of seen[0], a real opening
  // bracket, by size and by row in the atlas.
  CHECK(seen[4].image.size == seen[0].image.size);
  CHECK(seen[4].image.min[1] == seen[0].image.min[1]);
}

TEST_CASE_FIXTURE(TextFixture, "letters stand on the screen where the Unicode algorithm puts them") {
  constexpr std::u32string_view LETTERS = U"abc123 .,+%()[]אבגדעجدذر٣";
  // The fixed seed gives the same 500 texts in every run, so a failure can be repeated.
  std::minstd_rand random(7);
  for (int round = 0; round < 500; ++round) {
    icu::UnicodeString characters;
    for (size_t length = 1 + random() % 20; length > 0; --length)
      characters.append(UChar32(LETTERS[random() % LETTERS.size()]));
    std::string text, expected;
    characters.toUTF8String(text);
    CAPTURE(text);

    UErrorCode error = U_ZERO_ERROR;
    UBiDi* bidi = ubidi_open();
    // Level 0 makes the paragraph run from the left, as the layout does by default. ICU keeps the
    // pointer to the characters, so they must not change before ubidi_close.
    ubidi_setPara(bidi, characters.getBuffer(), characters.length(), 0, nullptr, &error);
    std::vector<int32_t> order(size_t(characters.length()));
    ubidi_getVisualMap(bidi, order.data(), &error);
    ubidi_close(bidi);
    icu::UnicodeString seen;
    // The map gives the index in the text for each place on the screen. An index counts UTF-16
    // units, which works because each of the LETTERS is a single unit.
    for (const int32_t i : order) seen.append(characters[i]);
    CHECK(to_text(as_seen(fonts.layout_unwrapped(text, {16}, INK)->rows[0])) == seen.toUTF8String(expected));
  }
}

TEST_CASE_FIXTURE(TextFixture, "a place in the text becomes a place on the screen and back") {
  const auto galley = wrap("hello wide world\nשלום עולם\nend", 100);
  size_t characters = 0;
  // A place for the cursor lies before each glyph and before each newline. The loop below also
  // visits the one at the very end.
  for (const Row& row : galley->rows) characters += row.glyphs.size() + row.ends_with_newline;
  for (size_t i = 0; i <= characters; ++i) {
    CAPTURE(i);
    const TextCursor cursor = galley->cursor_at_char(i, true);
    CHECK(cursor.index == i);
    CHECK(galley->cursor_at_paragraph_pos(cursor.paragraph, cursor.offset, true) == cursor);
    const Row& row = galley->rows[cursor.row];
    // The way back from the screen is checked only for places before a glyph, in rows that are
    // read from the left.
    if (cursor.column >= row.glyphs.size() || row.right_to_left) continue;
    const toolkit::Vec2 caret = galley->caret_rect(cursor).center();
    CHECK(galley->cursor_from_pos(caret).index == i);
  }
}

TEST_CASE_FIXTURE(TextFixture, "a letter and its marks have one place, letters that became one sign have one each") {
  // A letter with a separate accent; lam and alef, which join to one sign.
  const auto galley = fonts.layout_unwrapped("e\u0301xلا", {16}, INK);
  std::string places;
  for (const PlacedGlyph& glyph : galley->rows[0].glyphs) places += glyph.advance > 0 ? '1' : '0';
  // In order: the e, its accent without a width, the x, then lam and alef with a width each
  // although one sign shows both.
  CHECK(places == "10111");
}

TEST_CASE_FIXTURE(TextFixture, "a text that is drawn in every frame is laid out once") {
  const auto first = wrap("hello", 100.4f);
  fonts.begin_frame(1, 4096);
  // 100.4, 99.6 and 100 count as the same width, so all three requests get the very same galley,
  // not an equal one.
  CHECK(wrap("hello", 99.6f) == first);
  CHECK(fonts.layout(TextJob::single("hello", {16}, INK, 100)) == first);
  fonts.begin_frame(1, 4096);
  // The first call still keeps what the last frame used. A second one with no request in between
  // lets the galley go.
  fonts.begin_frame(1, 4096);
  // `first` still owns the old galley, so a new one can't get the same address by chance.
  CHECK(wrap("hello", 100) != first);
}

TEST_CASE("letters that were drawn long ago don't fill the memory, but one frame may need many") {
  constexpr uint32_t SIDE = 4096;
  fonts::Fonts fonts(1, SIDE, FontCatalog::built_in());
  const auto draw = [&](float first_size, int sizes) {
    fonts.begin_frame(1, SIDE);
    std::shared_ptr<const Galley> last;
    for (int i = 0; i < sizes; ++i)
      last = fonts.layout_unwrapped("0123456789abcdefghijklm", {first_size + float(i)}, INK);
    return last;
  };
  uint32_t tallest = 0;
  for (int frame = 0; frame < 300; ++frame) {
    // Each frame asks for one new size, from 20 up to 94.75 in steps of a quarter, so the letters
    // of the frames before are no longer needed.
    draw(20 + float(frame) / 4, 1);
    tallest = std::max(tallest, fonts.atlas_size()[1]);
  }
  // The atlas grows to a quarter of the side, 1024 rows, and then makes room by dropping old
  // letters instead of growing on.
  CHECK(tallest == SIDE / 4);

  // Now a single frame needs 60 sizes, from 20 to 79, and the atlas has to grow past the quarter.
  // After that, a frame that asks for the same gets the same galley back.
  for (int frame = 0; frame < 2; ++frame) draw(20, 60);
  const auto galley = draw(20, 60);
  CHECK(fonts.atlas_size()[1] > SIDE / 4);
  CHECK(draw(20, 60) == galley);
}

TEST_CASE_FIXTURE(TextFixture, "what isn't text is laid out all the same") {
  // The length of the third text is given because a literal alone would end at its zero byte.
  const std::string texts[] = {"\xFF\xFE\xC3",     "a\x01\x02\x7F",       std::string("\0b", 2), "\xED\xA0\x80",
                               "\xF4\x90\x80\x80", "\u200F\u202E\u2067x", "\u0301\u0301",        "\t\r\n"};
  for (const std::string& text : texts) CHECK(wrap(text, 50)->rows.size() >= 1);
  // Nothing fits into a width of zero or less, and comparisons with NaN are false whichever way
  // they are written. Each still has to give a row.
  for (const float width : {0.f, -5.f, std::nanf("")}) CHECK(wrap("hello world", width)->rows.size() >= 1);
}

TEST_CASE_FIXTURE(TextFixture, "of an endless text only the beginning is laid out") {
  // 5 << 20 is 5,242,880 letters in one paragraph. The second section begins behind all of them,
  // so it lies outside the part that is laid out.
  TextJob job = TextJob::single(std::string(5 << 20, 'a'), {16}, INK);
  job.append("bold", 0, job.sections[0].format);
  CHECK(fonts.layout(job)->rows[0].glyphs.size() < 100'000);
}

TEST_CASE("letters of a broken or missing font come from the next one") {
  FontCatalog catalog = FontCatalog::built_in();
  const auto whole = std::get<std::span<const uint8_t>>(catalog.fonts["Hack"].bytes);
  catalog.fonts["cut"] = {.bytes = whole.first(5000)};
  catalog.fonts["noise"] = {.bytes = std::make_shared<const std::vector<uint8_t>>(100, uint8_t(7))};
  catalog.fonts["missing"] = {.bytes = std::filesystem::path("/no/such/font")};
  auto& keys = catalog.families[{FontFamily::Proportional, {}}];
  // The three unusable fonts come first in the family, so each has to be passed over before a
  // letter is found.
  keys.insert(keys.begin(), {"cut", "noise", "missing"});
  fonts::Fonts fonts(1, 4096, catalog);
  const auto galley = fonts.layout_unwrapped("hello", {16}, INK);
  // A galley without real letters could still have a row, so its size is checked as well.
  CHECK(galley->rect.width() > 20);
  CHECK(galley->rect.height() > 10);
}

TEST_CASE("a letter under hundreds of marks harms nobody, on a card with small textures either") {
  for (const int count : {20, 50, 100, 200, 400}) {
    // New fonts for each count, so that every text meets an empty atlas with a side of only 1024.
    fonts::Fonts fonts{1, 1024, FontCatalog::built_in()};
    std::string text = "Z";
    for (int i = 0; i < count; ++i) text += "\u0301";
    CHECK(fonts.layout_unwrapped(text, {40}, INK)->rows.size() == 1);
  }
}
