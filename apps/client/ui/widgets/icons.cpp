/*
 * Paints an icon as a piece of text in the icon font, centred on a point.
 */
#include "ui/widgets/icons.h"

#include "style/fonts.h"

namespace ui {

void paint_icon(toolkit::Painter& painter, toolkit::Vec2 center, const char* icon, float size, toolkit::Colour colour) {
  painter.text(center, toolkit::CENTER, icon, fonts::icons(size), colour);
}

}
