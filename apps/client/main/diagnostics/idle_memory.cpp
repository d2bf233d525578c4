/*
 * Decides in each frame whether memory should go back to the system, and does it. look notes input
 * and trims that are due after loading at once, takes one sample a second for the two quick rules,
 * and passes that sample on to the three slow rules about every ten seconds. The rules only decide
 * and remember; the releasing and logging happen here.
 */
#include "main/diagnostics/idle_memory.h"

#include <utility>

#include "app/memory_trims.h"
#include "app/process_clock.h"
#include "base/log.h"
#include "calls/voice_call.h"
#include "platform/process_memory.h"
#include "toolkit/context.h"
#include "ui/embeds/inline_video.h"
#include "ui/expression/emoji_popout.h"
#include "ui/expression/picker.h"

namespace diagnostics {
namespace {

constexpr const char *LOG = "talverno::diagnostics::idle", *APP_LOG = "talverno::app";

int64_t megabytes(size_t bytes) {
  return int64_t(bytes >> 20);
}

bool is_picking(app::App& app) {
  using namespace ui::expression;
  return is_picker_open(app, Tab::Gifs) || is_picker_open(app, Tab::Stickers) || is_picker_open(app, Tab::Emoji) ||
         is_emoji_popout_open(app);
}

}

void IdleMemory::look(app::App& app, toolkit::Context& ctx) {
  constexpr int64_t SECONDS_BETWEEN_SLOW_LOOKS = 10;
  const int64_t now = app::millis_since_start() / 1000;
  // Input has to be noted before the early returns below, or events in later frames of the same
  // second would be lost.
  if (!ctx.input().events.empty()) last_input_ = now;

  // The order matters: during a call take_due_trims isn't called at all.
  if (!voice_call::current(app) && app::take_due_trims(app)) {
    const int64_t resident = megabytes(process_memory::resident_bytes());
    process_memory::give_back();
    // Tells the growth rule of this trim, so that it measures its baseline anew instead of
    // trimming again shortly after.
    growth_.note_trim(now);
    log::info(APP_LOG, "memory: account loaded with {} MB in RAM, start-up's unused pages handed back to the system",
              resident);
  }

  // Lets one frame through in each new second; the rest of that second's frames stop here.
  if (std::exchange(last_sample_, now) == now) return;
  const Sample taken = sample(app, ctx, now);
  if (rest_.look(taken)) process_memory::give_back_thread_heap();
  if (const auto outside = outside_read_.look(taken)) {
    process_memory::release_file_pages();
    constexpr int64_t STARTING = 30;  // until then the client reads its own files for the first time
    const char* reader = now < STARTING ? "by the start" : "from outside (a virus scan?)";
    log::info(LOG, "memory: {} MB read into TalVerno's memory {}, handed back to the system", *outside, reader);
  }
  if (now < last_slow_look_ + SECONDS_BETWEEN_SLOW_LOOKS) return;
  last_slow_look_ = now;
  follow_slow_rules(taken);
}

Sample IdleMemory::sample(app::App& app, toolkit::Context& ctx, int64_t now) const {
  const process_memory::Usage usage = process_memory::usage();
  const auto& video = app.state<ui::embeds::InlineVideo>().player;
  // Times are in seconds and sizes in whole megabytes, as the rules expect.
  return {.now = now,
          .last_input = last_input_,
          .resident = megabytes(usage.resident),
          .without_files = megabytes(usage.without_files),
          .is_in_front = ctx.input().focused,
          .is_in_call = voice_call::current(app) != nullptr,
          .is_picking = is_picking(app),
          .plays_video = video && video->status().playing};
}

void IdleMemory::follow_slow_rules(const Sample& taken) {
  // All three are asked before the result is tested, because each look also updates the rule's own
  // state; joining the calls with || would skip some. One trim then serves them all, and the log
  // names the first reason in the order call, idle, growth.
  const bool for_call = call_.look(taken), for_idle = idle_.look(taken), for_growth = growth_.look(taken);
  if (!for_call && !for_idle && !for_growth) return;
  process_memory::give_back();
  if (for_call)
    log::info(LOG, "memory: in a call with {} MB in RAM, unused pages handed back to the system", taken.resident);
  else if (for_idle)
    log::info(LOG, "memory: idle {} s with {} MB in RAM, unused pages handed back to the system",
              taken.now - taken.last_input, taken.resident);
  else
    log::info(APP_LOG, "memory: {} MB in RAM, unused pages handed back to the system", taken.resident);
}

}
