#pragma once

#include <cstdint>
#include <optional>

#include "toolkit/types.h"

// Whether the user can read the panels. A window or viewer that hides them completely calls cover_panels() in every
// pass that draws it. Menus, cards and dialogs don't.
namespace toolkit {

class Context;

void cover_panels(Context&);
bool panels_covered(Context&);  // in this pass, so call it after everything is drawn

// The pass in which the user last asked for something in the panels. Whatever covered them before then closes.
std::optional<uint64_t> panels_wanted_in(Context&);
void want_panels(Context&, std::optional<uint64_t> pass);

// The user asked by way of something that is above everything else, a notification or the card of a call. That counts
// as a click outside whatever covers the panels.
void click_beside(Context&);
std::optional<uint64_t> clicked_beside_in(Context&);

std::optional<Rect> popup_rect(const Context&);  // of the open list of choices or colours

}
