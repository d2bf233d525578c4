#pragma once

#include <cstdint>
#include <optional>

#include "toolkit/types.h"

// Whether the user can read the panels. What leaves nothing of them in sight, a window or a viewer, says so in every
// pass that draws it. Menus, cards and dialogs don't.
namespace toolkit {

class Context;

void cover_panels(Context&);
bool panels_covered(Context&);  // in this pass, so the question comes once all is drawn

// The pass in which the user last asked for something in the panels: what has covered them since before then goes.
std::optional<uint64_t> panels_wanted_in(Context&);
void want_panels(Context&, std::optional<uint64_t> pass);

// They asked with what stands above all else, a notification or the card of a call: that is a click beside whatever
// lies before the panels.
void click_beside(Context&);
std::optional<uint64_t> clicked_beside_in(Context&);

std::optional<Rect> popup_rect(const Context&);  // of the open list of choices or colours

}
