#pragma once

#include "toolkit/fwd.h"

namespace toolkit {

// Said at the end of a scroll area's contents, in every pass in which it shall hold: when something comes, goes or
// grows above what the user is about to use, the view goes along, and that stays where it is.
void keep_view_still(Ui&);

}
