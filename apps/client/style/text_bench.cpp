/*
 * Times text layout and prints each result next to the time allowed for it. Nothing is asserted,
 * so a slow run doesn't fail and the output has to be read. Each case builds its own Fonts, warms
 * it up where the measurement calls for it, and then times one piece of work.
 */
#include <chrono>
#include <cstdio>

#include <doctest/doctest.h>

#include "drawcore/text/fonts.h"
#include "drawcore/text_shapes.h"
#include "style/font_catalog.h"

using namespace drawcore;
using namespace drawcore::text;

namespace {

using drawcore::text::fonts::Fonts;

constexpr Colour INK{255, 255, 255, 255};

// The code below picks lines with % 10, so a change in their number has to be made there too.
constexpr const char* LINES[] = {
    "Hello everyone, the new build is up: please try it and tell me what breaks.",
    "Привет всем, новая сборка готова, попробуйте и расскажите",
    "مرحبا بالجميع، النسخة الجديدة جاهزة",
    "שלום לכולם, הגרסה החדשה מוכנה",
    "सभी को नमस्ते, नया संस्करण तैयार है",
    "สวัสดีทุกคน เวอร์ชันใหม่พร้อมแล้ว",
    "大家好，新版本已经准备好了，请试一试",
    "皆さんこんにちは、新しいバージョンができました",
    "안녕하세요 여러분, 새 버전이 준비되었습니다",
    "ok 👍 see you 2morrow at 10:30 (UTC+2)",
};

// Uses the steady clock, which adjustments of the system time don't affect.
double milliseconds(auto work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void report(const char* what, double took, double allowed) {
  std::printf("%-60s %8.3f ms of %g\n", what, took, allowed);
}

}

TEST_CASE("bench: text layout") {
  // The leading colons are needed: the using directives also bring in drawcore::text::fonts, which
  // would make a plain fonts:: ambiguous.
  Fonts fonts(1, 8192, ::fonts::build_font_catalog({}, {}));
  const auto lay_out = [&](int round) {
    for (int i = 0; i < 1000; ++i)
      fonts.layout_wrapped(std::string(LINES[i % 10]) + " " + std::to_string(round * 1000 + i), {16}, INK, 500);
  };
  // Uses the letters once before the measurement. The second round appends 1000 to 1999 instead of
  // 0 to 999, so none of its texts has been laid out before.
  lay_out(0);
  report("1,000 fresh lines of mixed scripts, known letters", milliseconds([&] { lay_out(1); }), 20);

  std::vector<std::string> page;
  for (int i = 0; i < 200; ++i) page.push_back(std::string(LINES[i % 10]) + std::to_string(i));
  const auto ask_for_page = [&] {
    for (const std::string& text : page) fonts.layout_wrapped(text, {16}, INK, 500);
    fonts.begin_frame(1, 8192);
  };
  // Two unmeasured frames, so that the timed one asks for exactly the texts of the frame before
  // it.
  ask_for_page();
  ask_for_page();
  report("200 texts of the last frame", milliseconds(ask_for_page), 0.5);
}

TEST_CASE("bench: a single line of 1 MB") {
  Fonts fonts(1, 8192, ::fonts::build_font_catalog({}, {}));
  std::string line;
  while (line.size() < 1'000'000) line += LINES[line.size() % 10];
  // Lives outside the lambda, so the galley of one frame is still held when the next begins.
  std::shared_ptr<const Galley> galley;
  const auto frame = [&](float wrap_width) {
    galley = fonts.layout_wrapped(line, {16}, INK, wrap_width);
    Mesh mesh;
    const shape::TextSpec text{.pos = {-50'000, -900}, .galley = galley};
    const tessellator::TextTarget target{.clip = {{0, 0}, {800, 600}}, .font_texture = fonts.atlas_size()};
    tessellator::tessellate_text(text, target, mesh);
    tessellator::collect_emoji_quads(text, target);
    fonts.begin_frame(1, 8192);
  };
  // Infinity means no wrapping: the whole text is then one line.
  for (const float width : {500.f, std::numeric_limits<float>::infinity()}) {
    report("1 MB: first frame", milliseconds([&] { frame(width); }), 1000);
    report("1 MB: next frame", milliseconds([&] { frame(width); }), 16);
  }
}
