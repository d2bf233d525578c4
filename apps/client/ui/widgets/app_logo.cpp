/*
 * Paints the app's logo from a picture linked into the program, tinted in the given colour.
 */
#include "ui/widgets/app_logo.h"

#include <string>

#include "base/carried.h"

extern "C" const base::CarriedFile carried_logo_png;

namespace ui {

void paint_app_logo(Ui& ui, const Rect& rect, Colour colour) {
  constexpr std::string_view ADDRESS = "bytes://talverno.png";
  // The remembered flag hands the bytes over once, before the image first asks for their address.
  if (bool& known = ui.data().get_or_insert<bool>(Id::of("app_logo")); !known) {
    ui.ctx().put_bytes(std::string(ADDRESS), std::string(carried_logo_png.text()));
    known = true;
  }
  Image{.uri = std::string(ADDRESS), .tint = colour}.paint(ui, rect);
}

}
