/*
 * Divides a picker's window from top to bottom into search field, body and footer, and draws the
 * border between the first two.
 */
#include "ui/expression/places.h"

#include "style/palette.h"
#include "ui/expression/preview_footer.h"

namespace ui::expression {

Places places_within(const Rect& window, float search_top, bool has_footer) {
  constexpr float SIDE = 16, SEARCH = 40, BELOW_SEARCH = 13;
  const float top = window.min.y + search_top;
  const float body_top = top + SEARCH + BELOW_SEARCH;
  // Without a footer the body reaches the window's lower edge, and the footer's place is left with
  // no height.
  const float footer_top = window.max.y - (has_footer ? FOOTER_HEIGHT : 0);
  return {.search = {{window.min.x + SIDE, top}, {window.max.x - SIDE, top + SEARCH}},
          .body = {{window.min.x, body_top}, {window.max.x, footer_top}},
          .footer = {{window.min.x, footer_top}, window.max}};
}

void draw_line_below_search(Ui& ui, const Places& places) {
  const Rect& body = places.body;
  ui.painter().rect({{body.min.x, body.min.y - 1}, {body.max.x, body.min.y}}, {}, palette::current().border);
}

}
