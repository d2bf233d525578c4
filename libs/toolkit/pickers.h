#pragma once

#include "toolkit/containers.h"
#include "toolkit/widgets.h"

namespace toolkit {

// A framed area below its button, directly above the layer that the button lies on.
Response show_below(Ui&, Id, const Rect& button, Body);

// A press outside both, or Escape, which is taken.
bool is_dismissed(Ui&, const Rect& button, const Rect& popup);

}
