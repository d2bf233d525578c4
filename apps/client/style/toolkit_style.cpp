#include "style/toolkit_style.h"

#include <utility>

#include "toolkit/context.h"
#include "toolkit/style.h"

namespace palette {

toolkit::Visuals visuals(const Palette& palette) {
  toolkit::Visuals look;
  look.override_text = palette.text_normal;
  look.noninteractive.fill = palette.bg_secondary;
  look.noninteractive.outline = {1, palette.border};
  look.noninteractive.foreground = {1, palette.text_normal};
  look.inactive.fill = palette.input_bg;
  look.inactive.foreground = {1, palette.interactive_normal};
  look.hovered.fill = palette.bg_selected;
  look.hovered.outline = {};
  look.hovered.foreground = {1.5f, palette.interactive_hover};
  look.active.fill = palette.accent;
  look.active.outline = {1, palette.light ? black(255) : WHITE};
  look.active.foreground = {1.5f, palette.header_primary};

  look.selection_fill = palette.accent.scaled(0.7f);
  look.selection_outline = {1, palette.header_primary};
  look.hyperlink = palette.text_link;
  look.extreme_bg = palette.bg_tertiary;
  if (palette.light) look.warn = {200, 90, 0, 255};

  look.window_fill = palette.bg_window;
  look.window_outline = {1, palette.border};
  look.menu_corners = toolkit::CornerRadii::same(8);
  look.panel_fill = palette.bg_primary;
  look.popup_shadow = {.offset = {0, 12}, .blur = 24, .spread = 0, .colour = black(61)};
  return look;
}

void apply(Palette palette, toolkit::Context& ctx) {
  toolkit::Style style = ctx.style();
  style.visuals = visuals(palette);
  style.scroll.outer_margin = 1;
  ctx.set_style(std::move(style));
  set_current(std::move(palette));
  ctx.request_redraw();  // the current frame keeps the toolkit's old look
}

}
