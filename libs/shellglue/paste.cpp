/*
 * Brings the clipboard's answers to the pastes that asked for them. fill_paste asks, holds back
 * the paste and what follows while the answer is due, and turns answers to other questions into
 * arrivals.
 */
#include "shellglue/paste.h"

#include <algorithm>
#include <utility>

#include "shellglue/frame_events.h"
#include "toolkit/keyboard.h"

namespace shellglue {
namespace {

using namespace toolkit;

bool is_paste(const Event& event) {
  return std::holds_alternative<event::Paste>(event);
}

}

std::vector<Event>::iterator fill_paste(Context& ctx, SystemClipboard& clipboard, std::vector<Event>& events) {
  auto next = first_of_next_frame(events, is_typing(ctx));
  const auto found = std::find_if(events.begin(), next, is_paste);
  auto* paste = found == next ? nullptr : &std::get<event::Paste>(*found);
  // `awaited` keeps a paste that was held back from asking again.
  if (paste && !paste->awaited) paste->awaited = clipboard.ask([ctx] { ctx.request_redraw(); });
  std::vector<Event> arrivals;
  for (auto& [question, content] : clipboard.take_answers()) {
    if (paste && paste->awaited == question)
      *paste = std::move(content).value_or(event::Paste());
    else
      arrivals.push_back(event::Arrival{question, std::move(content)});
  }
  if (paste && paste->awaited && !clipboard.is_late(paste->awaited)) {
    // The events before the paste still go into this frame, and the paste becomes the first of a
    // later one.
    next = found;
    ctx.request_redraw_after(std::chrono::duration<double>(SystemClipboard::PATIENCE).count());
  }
  // An index, since the insertion may invalidate iterators. With 3 events for this frame and 2
  // arrivals, the next frame begins at 5.
  const auto kept = next - events.begin() + std::ssize(arrivals);
  events.insert(events.begin(), std::make_move_iterator(arrivals.begin()), std::make_move_iterator(arrivals.end()));
  return events.begin() + kept;
}

bool waits_for_paste(const SystemClipboard& clipboard, const std::vector<Event>& events) {
  const auto* paste = events.empty() ? nullptr : std::get_if<event::Paste>(&events.front());
  return paste && paste->awaited && !clipboard.has_answer() && !clipboard.is_late(paste->awaited);
}

}
