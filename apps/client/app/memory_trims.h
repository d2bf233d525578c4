#pragma once

#include <chrono>

#include "app/app.h"

// Loading an account takes much memory that is never needed again. These are the moments to hand it back.
namespace app {

void trim_memory_after(App&, std::chrono::milliseconds);
bool take_due_trims(App&);  // true: there was one

}
