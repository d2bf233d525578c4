#include "ui/widgets/member_counts.h"

#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/number_texts.h"

namespace ui {
namespace {

void draw_count(Ui& ui, Colour dot, Colour ink, const char* english, uint64_t count) {
  ui.painter().circle(ui.allocate({7, 20}).rect.center(), 3.5f, dot);
  ui.space(4);
  Text text =
      Text(i18n::translate_format(english, {{"n", format::thousands(count)}})).font(fonts::medium(12)).colour(ink);
  Label{.text = std::move(text), .fit = Label::OneLine}.show(ui);
  ui.space(10);
}

}

void draw_member_counts(Ui& ui, store::MemberCounts counts, Colour ink) {
  if (counts.members == 0) return;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 0;
    if (counts.online > 0) draw_count(ui, palette::GREEN, ink, "{n} Online", counts.online);
    draw_count(ui, ink, ink, "{n} Members", counts.members);
  });
}

}
