/*
 * Draws a save button with a Reset link beside it, reports which was clicked, and scrolls to the
 * row when it appears after being absent.
 */
#include "ui/server_settings/apps/save_row.h"

#include <utility>

#include "style/palette.h"

namespace ui::server_settings {
namespace {

struct LastSeen {
  uint64_t pass = 0;
};

// The row appears when the user starts to type. If that is out of view, it is scrolled to.
void show_new_row(Ui& ui, const Response& row) {
  if (ui.sizing_pass()) return;
  const uint64_t pass = ui.ctx().frame_nr();
  uint64_t& last_pass = ui.data().get_or_insert<LastSeen>(row.id).pass;
  // Last drawn in frame 99, the row stays put in frame 100, as 99 + 1 < 100 is false. Last drawn
  // in frame 80, it is scrolled to.
  if (last_pass + 1 < pass) row.scroll_to_me();
  last_pass = pass;
}

}

SaveRow save_row(Ui& ui, bool is_valid, bool is_saving) {
  SaveRow clicked;
  ui.row([&](Ui& ui) {
    ui.spacing().x = 12;
    const ButtonLook look{.kind = ButtonKind::Confirm,
                          .enabled = is_valid && !is_saving,
                          .min_size = {button_width(ui, "Save Changes"), 36}};
    const Response saves = button(ui, is_saving ? "Saving…" : "Save Changes", look);
    show_new_row(ui, saves);
    clicked.saved = saves.clicked();
    clicked.reset = text_link(ui, "Reset", palette::current().text_normal).clicked();
  });
  return clicked;
}

}
