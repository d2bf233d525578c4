/*
 * Builds the looks of floating and sunken surfaces from the current palette, which is read on each
 * call, so a frame has to be built again to follow a change of palette. A dialog starts out as a
 * popout and replaces the corners, the fill and the colour of the line. It keeps the popout's
 * padding, line width and shadow, so a change to those in popout changes dialogs, too.
 */
#include "style/palette.h"
#include "ui/widgets/popout.h"

namespace ui::frames {

Frame menu() {
  const palette::Palette& colours = palette::current();
  return {.inner = Margin::same(8),
          .corners = CornerRadii::same(8),
          .fill = colours.bg_floating,
          .line = {1, colours.light ? palette::black(40) : Colour{63, 63, 67, 112}},
          .shadow = {.offset = {0, 12}, .blur = 24, .colour = palette::black(61)}};
}

Frame popout(float margin) {
  const palette::Palette& colours = palette::current();
  return {.inner = Margin::same(margin),
          .corners = CornerRadii::same(8),
          .fill = colours.bg_floating,
          .line = {1, colours.border},
          .shadow = {.offset = {0, 8}, .blur = 24, .colour = palette::black(140)}};
}

Frame dialog(float margin) {
  const palette::Palette& colours = palette::current();
  Frame frame = popout(margin);
  frame.corners = CornerRadii::same(12);
  frame.fill = colours.bg_window;
  frame.line.colour = colours.light ? palette::black(30) : Colour{29, 29, 30, 51};
  return frame;
}

Frame sunken(Margin margin) {
  return {
      .inner = margin, .corners = CornerRadii::same(8), .fill = palette::black(31), .line = {1, palette::faint(51)}};
}

void keep_scroll_bar(Ui& ui) {
  toolkit::ScrollStyle& look = ui.style().scroll;
  look.foreground_colour = true;
  look.floating_width = 4;
  look.handle_opacity[0] = 0.4f;
}

}
