#include "main/start_up_memory.h"

#include <iterator>

#include <mimalloc.h>

#include "platform/process_memory.h"
#include "toolkit/context.h"

// Absent from tests and from builds with sanitizers.
#pragma weak mi_option_set
#pragma weak mi_collect

namespace client {
namespace {

constexpr double DUE[] = {0.3, 1.5};  // seconds after the first picture: the second for what has come late

// Not from the beginning: OpenGL takes and frees the same block a hundred times while it starts, and would pay for its
// pages each time.
void release_freed_memory_at_once() {
  if (mi_option_set) mi_option_set(mi_option_decommit_delay, 0);
}

}

void StartUpMemory::hand_back_when_due(toolkit::Context& ctx) {
  if (times_done_ == std::size(DUE)) return;
  const double now = ctx.input().time;
  if (!shown_at_) {
    shown_at_ = now;
    release_freed_memory_at_once();
  }
  if (now >= *shown_at_ + DUE[times_done_]) {
    if (mi_collect) mi_collect(true);
    process_memory::release_file_pages();
    ++times_done_;
  }
  if (times_done_ < std::size(DUE)) ctx.request_redraw_after(*shown_at_ + DUE[times_done_] - now);
}

}
