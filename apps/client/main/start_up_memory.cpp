#include "main/start_up_memory.h"

#include <iterator>

#include "platform/process_memory.h"
#include "toolkit/context.h"

namespace client {
namespace {

constexpr double DUE[] = {0.3, 1.5};  // seconds after the first picture: the second for what has come late

}

void StartUpMemory::hand_back_when_due(toolkit::Context& ctx) {
  if (times_done_ == std::size(DUE)) return;
  const double now = ctx.input().time;
  if (!shown_at_) shown_at_ = now;
  if (now >= *shown_at_ + DUE[times_done_]) {
    process_memory::give_back();
    ++times_done_;
  }
  if (times_done_ < std::size(DUE)) ctx.request_redraw_after(*shown_at_ + DUE[times_done_] - now);
}

}
