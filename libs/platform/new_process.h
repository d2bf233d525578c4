#pragma once

#include "base/result.h"

namespace platform {

// Starts this program again with the same arguments, or its new version after an update. Checks first whether that can
// start here.
Result<void> start_again();

}
