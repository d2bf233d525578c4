#pragma once

#include "toolkit/context.h"

namespace client {

// The demo's pictures and videos, read from the program when they are first shown.
void offer_demo_files(toolkit::Context&);

}
