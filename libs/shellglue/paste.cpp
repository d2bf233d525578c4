#include "shellglue/paste.h"

#include <algorithm>
#include <utility>

#include "shellglue/frame_events.h"

namespace shellglue {
namespace {

using namespace toolkit;

bool is_paste(const Event& event) {
  return std::holds_alternative<event::Paste>(event);
}

}

std::vector<Event>::iterator fill_paste(Context& ctx, SystemClipboard& clipboard, std::vector<Event>& events) {
  clipboard::pasted() = {};
  const auto next = first_of_next_frame(events);
  const auto paste = std::find_if(events.begin(), next, is_paste);
  if (paste == next) return next;
  if (!clipboard.is_asked()) {
    clipboard.ask([ctx] { ctx.request_redraw(); });
    ctx.request_redraw_after(0.5);
  }
  if (auto copied = clipboard.take_answer()) {
    // Without text it may hold a picture or files, which only the application knows how to take.
    *paste = event::Paste{std::exchange(copied->text, {})};
    clipboard::pasted() = std::move(*copied);
    return next;
  }
  if (!clipboard.is_late()) return paste;
  std::rotate(paste, paste + 1, events.end());
  return std::min(first_of_next_frame(events), std::ranges::find_if(events, is_paste));
}

bool waits_for_paste(const SystemClipboard& clipboard, const std::vector<Event>& events) {
  return !events.empty() && is_paste(events.front()) && clipboard.is_asked() && !clipboard.has_answer();
}

}
