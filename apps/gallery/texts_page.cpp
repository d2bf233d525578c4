#include "pages.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"

namespace gallery {

using namespace ui;

namespace {

constexpr const char* SAMPLES[] = {
    "The quick brown fox jumps over the lazy dog. 0123456789 (0) [1] {2} — “quoted”, it’s fine…",
    "Žluťoučký kůň úpěl ďábelské ódy. Zażółć gęślą jaźń. Árvíztűrő tükörfúrógép.",
    "Съешь же ещё этих мягких французских булок. Η γρήγορη καφέ αλεπού.",
    "いろはにほへと ちりぬるを。天地玄黄 宇宙洪荒。다람쥐 헌 쳇바퀴에 타고파.",
    "نص حكيم له سر قاطع وذو شأن عظيم — עטלף אבק נס דרך מזגן",
    "ऋषियों को सताने वाले दुष्ट राक्षसों के राजा। เป็นมนุษย์สุดประเสริฐ",
    "Emoji 🦉🌙 👩‍👩‍👧 👍🏽 🇨🇭 1️⃣ ❤️ in the middle of a line",
};

}

void draw_texts(Ui& ui) {
  const palette::Palette& colours = palette::current();
  ui.spacing() = {8, 8};
  page_title(ui, "Sizes and weights");
  for (const float size : {11.f, 12.f, 13.f, 14.f, 16.f, 20.f, 24.f})
    ui.row([&](Ui& ui) {
      ui.spacing().x = 24;
      const std::string text = "Hamburgefonts " + std::to_string(int(size));
      label(ui, text, fonts::plain(size), colours.text_normal);
      label(ui, text, fonts::medium(size), colours.text_normal);
      label(ui, text, fonts::bold(size), colours.header_primary);
      label(ui, text, fonts::plain(size), colours.text_muted);
    });
  ui.space(16);
  page_title(ui, "Scripts");
  for (const char* sample : SAMPLES) label(ui, std::string_view(sample), fonts::plain(16), colours.text_normal);
  ui.space(16);
  page_title(ui, "One line, cut where it ends");
  for (const char* sample : SAMPLES) {
    const Rect row = ui.allocate({360, 24}).rect;
    ui.painter().rect(row, CornerRadii::same(4), palette::faint(15));
    paint_line(ui, {row.min.x, row.center().y}, sample, fonts::medium(14), colours.text_normal, row.width());
  }
}

}
