#pragma once

#include <cstdint>

namespace app {

int64_t millis_since_start();  // of the program

}
