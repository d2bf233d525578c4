/*
 * Draws a caption in a legible form of the palette's danger colour and describes it to screen
 * readers as a notice.
 */
#include "ui/widgets/error_line.h"

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/label.h"

namespace ui {

Response error_line(Ui& ui, const Caption& text, float size) {
  const Response line = label(ui, text, fonts::plain(size), palette::legible(palette::current().danger));
  return line.describe(WidgetNode::Notice, text.shown());
}

}
