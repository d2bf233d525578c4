#include "ui/widgets/load_placeholder.h"

#include "base/result.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/service_labels.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/error_line.h"
#include "ui/widgets/label.h"

namespace ui {

namespace {

void draw_page_notice(Ui& ui, const base::Error* error, bool* again, const LoadLook& look) {
  const palette::Palette& colours = palette::current();
  ui.space(80);
  ui.centered_column([&](Ui& ui) {
    ui.spacing().y = 8;
    if (!error) {
      ui.spinner(28);
      label(ui, look.loading, fonts::medium(16), colours.text_muted);
      return;
    }
    label(ui, look.failure, fonts::bold(16), colours.header_primary);
    label(ui, format::cause(error->text), fonts::plain(13), colours.text_muted);
    ui.space(8);
    if (again && button(ui, "Try again").clicked()) *again = true;
  });
}

}

bool not_loaded(Ui& ui, const base::Error* error, bool* again, const LoadLook& look) {
  const palette::Palette& colours = palette::current();
  if (look.loading) {
    draw_page_notice(ui, error, again, look);
  } else if (!error) {
    ui.row([&](Ui& ui) {
      ui.spacing().x = 8;
      ui.spinner();
      label(ui, "Loading…", fonts::plain(14), colours.text_muted);
    });
  } else {
    error_line(ui, i18n::translate_format(look.failure, {{"e", format::cause(error->text)}}));
    if (again) {
      ui.space(8);
      if (button(ui, "Try Again", {.kind = ButtonKind::Neutral}).clicked()) *again = true;
    }
  }
  return true;
}

}
