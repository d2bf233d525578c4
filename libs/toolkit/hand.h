#pragma once

#include "toolkit/fwd.h"
#include "toolkit/types.h"

// Hit testing. A press is aimed at the picture of a moment ago, since the hand can't be stopped any more. What lay
// there gets the press, even if it has moved since; what has taken its place doesn't. A control that opens a microphone
// and the like must have been in sight for longer: Response::must_be_seen.
namespace toolkit {

// The topmost widget at that place in the picture that was on the screen at that time: the last one, or the one before
// it. For event::PointerPress; call it as soon as the press arrives.
Id seen_at(const Context&, Vec2, double time);

// Where the mouse really is while the pointer is reported at that place, since a control that moves by itself carries
// the pointer along. A menu opens there.
Vec2 at_hand(const Context&, Vec2 place);

Id last_clicked(const Context&);  // no id: the last click met nothing

bool last_press_missed(const Context&);  // its target had disappeared before it arrived

void picture_is_shown(Context&, double time);  // for the last frame; without it, frames count as shown at once

// Called by whatever a press has opened, so that the second half of a double click doesn't close it.
void popout_opens(Context&);

}
