#pragma once

#include "toolkit/fwd.h"

namespace toolkit {

// Call it at the end of a scroll area's contents, in every pass in which it should hold. When something above what the
// user is about to use comes, goes or grows, the view scrolls along, so that this stays where it is.
void keep_view_still(Ui&);

}
