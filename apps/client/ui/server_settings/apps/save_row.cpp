#include "ui/server_settings/apps/save_row.h"

#include "style/palette.h"

namespace ui::server_settings {

SaveRow save_row(Ui& ui, bool is_valid, bool is_saving) {
  SaveRow clicked;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 12;
    const ButtonLook look{.kind = ButtonKind::Confirm,
                          .enabled = is_valid && !is_saving,
                          .min_size = {button_width(ui, "Save Changes"), 36}};
    clicked.saved = button(ui, is_saving ? "Saving…" : "Save Changes", look).clicked();
    clicked.reset = text_link(ui, "Reset", palette::current().text_normal).clicked();
  });
  return clicked;
}

}
