#pragma once

#include "base/result.h"

namespace platform {

// This program, or after an update the new version, with the same arguments. It is asked first whether it can start
// here.
Result<void> start_again();

}
