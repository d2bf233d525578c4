#pragma once

#include "toolkit/fwd.h"
#include "toolkit/types.h"

// Hit testing. A press means the picture of a moment ago, as the hand can't be stopped any more. What lay there gets
// it, wherever it has moved since; what has come there instead doesn't. What opens a microphone and the like must have
// been seen for longer: Response::must_be_seen.
namespace toolkit {

// What lay on top there in the picture that was shown at that time: the last one, or the one before it. For
// event::PointerPress, looked up as soon as the press arrives.
Id seen_at(const Context&, Vec2, double time);

// Where the mouse is while the pointer has that place: what moves away by itself carries it along. A menu opens there.
Vec2 at_hand(const Context&, Vec2 place);

Id last_clicked(const Context&);  // the widget; none: the last click met nothing

bool last_press_missed(const Context&);  // what it meant had gone from the picture by the time it arrived

void picture_is_shown(Context&, double time);  // of the last frame; never told, it counts as shown at once

// Said by whatever opens in answer to a press, so that the second half of a double click doesn't close it.
void popout_opens(Context&);

}
