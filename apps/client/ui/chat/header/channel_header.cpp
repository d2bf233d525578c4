/*
 * Draws the 48-unit strip at the top of a channel by sharing one row between the toolbar and the
 * title.
 */
#include "ui/chat/header/channel_header.h"

#include "style/palette.h"
#include "ui/chat/header/header_title.h"
#include "ui/chat/header/header_toolbar.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::chat {

void draw_channel_header(App& app, Ui& ui, const Channel& channel) {
  constexpr float HEIGHT = 48;
  const Panel strip{.side = Panel::Top,
                    .id = Id::of("channel_header"),
                    .size = HEIGHT,
                    .frame = Frame{.inner = {.left = 15, .right = 8},
                                   .fill = panel_fill(palette::current(), palette::current().bg_primary)}};
  strip.show(ui, [&](Ui& ui) {
    ui.sized({ui.available_width(), HEIGHT}, Layout::row_from_right(), [&](Ui& ui) {
      // Has to come before the title: it takes its width from the right, and the title's row is
      // then given only what is left.
      draw_header_toolbar(app, ui, channel);
      ui.sized({ui.available_width(), HEIGHT}, Layout::row(), [&](Ui& ui) { draw_header_title(app, ui, channel); });
    });
  });
}

}
