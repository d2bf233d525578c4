/*
 * Switches the smoothing of text by adding a custom paint command to the layer. The command
 * carries a marker and acts by its place among the other commands, so it must be added before the
 * text that it is meant for.
 */
#include "ui/widgets/grayscale_text.h"

#include <any>
#include <memory>

#include "drawcore/shape.h"
#include "drawcore/text_mode.h"
#include "toolkit/ui.h"

namespace ui {

void set_text_grayscale(toolkit::Ui& ui, bool on) {
  using Marker = std::shared_ptr<const std::any>;
  // Static, so both markers are allocated once and shared by all calls.
  static const Marker GREY = std::make_shared<std::any>(drawcore::GrayscaleText{true}),
                      AS_CHOSEN = std::make_shared<std::any>(drawcore::GrayscaleText{false});
  toolkit::Painter& painter = ui.painter();
  painter.add({drawcore::shape::CustomPaint{ui.ctx().screen_rect().intersect(painter.clip()), on ? GREY : AS_CHOSEN}});
}

}
