#include "main/allocator.h"

#include <utility>

#include <mimalloc.h>

// Absent from tests and from builds with sanitizers.
#pragma weak mi_option_set
#pragma weak mi_collect

namespace allocator {

void start_is_over() {
  static bool is_over = false;
  if (std::exchange(is_over, true) || !mi_option_set) return;
  mi_option_set(mi_option_decommit_delay, 0);
  mi_collect(true);
}

}
