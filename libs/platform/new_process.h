#pragma once

#include "base/result.h"

namespace platform {

Result<void> start_again();  // this program, with the same arguments

}
