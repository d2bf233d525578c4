/*
 * Draws a copy button whose caption and kind change for 1.5 seconds after a click, timed by an
 * entry kept under its id.
 */
#include "ui/server_settings/apps/copy_button.h"

namespace ui::server_settings {
namespace {

constexpr double COPIED_SHOWS = 1.5;  // seconds

struct Copied {
  double until = 0;
};

}

void copy_button(Ui& ui, Id id, std::string_view link, const CopyButton& look) {
  const double left = ui.data().get_or_insert<Copied>(id).until - ui.input().time;
  const bool was_copied = left > 0;
  // Otherwise an idle window could go on showing the copied caption after its time.
  if (was_copied) ui.ctx().request_redraw_after(left);
  const ButtonLook shown{.kind = was_copied ? look.copied_kind : look.kind, .enabled = !link.empty()};
  if (!button(ui, was_copied ? look.copied : look.caption, shown).clicked()) return;
  ui.ctx().copy_text(std::string(link));
  ui.data().get_or_insert<Copied>(id).until = ui.input().time + COPIED_SHOWS;
  ui.ctx().request_redraw();
}

}
