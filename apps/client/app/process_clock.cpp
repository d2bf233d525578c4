#include "app/process_clock.h"

#include <chrono>

namespace app {
namespace {

const auto START = std::chrono::steady_clock::now();

}

int64_t millis_since_start() {
  return std::chrono::floor<std::chrono::milliseconds>(std::chrono::steady_clock::now() - START).count();
}

}
