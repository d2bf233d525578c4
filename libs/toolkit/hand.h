#pragma once

#include "toolkit/fwd.h"
#include "toolkit/types.h"

// A press means the picture on which it was made, not one that came while it was on its way.
namespace toolkit {

// What lay on top there in the picture that was shown at that time: the last one, or the one before it. For
// event::PointerPress, looked up as soon as the press arrives.
Id seen_at(const Context&, Vec2, double time);

Id last_clicked(const Context&);  // the widget; none: the last click met nothing

bool last_press_missed(const Context&);  // what it meant had gone from the picture by the time it arrived

void picture_is_shown(Context&, double time);  // of the last frame; never told, it counts as shown at once

// Said by whatever opens in answer to a press, so that the second half of a double click doesn't close it.
void popout_opens(Context&);

}
