/*
 * Keeps the times of the latest activity, input and touch in atomics, so that threads can share
 * them without a lock. Deliberate input first waits in last_input; later input or a call of
 * last_active_ms() makes it count. watch_for_return() arms a flag, and the next activity or
 * deliberate input clears it and wakes user_is_back() through the queue.
 */
#include "services/presence/activity_clock.h"

#include <algorithm>
#include <atomic>

#include "toolkit/keyboard.h"

namespace presence {
namespace {

using namespace toolkit;

constexpr uint64_t INPUT_COUNTS_AFTER = 500;

// The start of the program counts as activity. Zero in the other two means that there was none
// yet.
std::atomic<uint64_t> last_activity = now_ms(), last_input, last_touch;
std::atomic<bool> is_watched;

net::Queue<bool>& returns() {
  static net::Queue<bool> queue;
  return queue;
}

// Never moves a clock back. A failed exchange reloads `known`, so the loop ends once another
// thread has stored a later moment.
void raise(std::atomic<uint64_t>& clock, uint64_t moment) {
  uint64_t known = clock;
  while (known < moment && !clock.compare_exchange_weak(known, moment)) {
  }
}

void wake_watcher() {
  // The exchange lets only one caller push for each time the flag was set.
  if (is_watched.exchange(false)) returns().push(true);
}

bool is_focus_change(const Event& event) {
  return std::holds_alternative<event::WindowFocus>(event);
}

// True for what people do on purpose. A nudged mouse doesn't count.
bool is_deliberate(const Event& event) {
  // Enter counts when pressed, a mouse button when released.
  if (const auto* key = std::get_if<event::KeyPress>(&event)) return key->pressed && key->key == Key::Enter;
  if (const auto* button = std::get_if<event::PointerPress>(&event)) return !button->pressed;
  return writes_text(event) || std::holds_alternative<event::Wheel>(event);
}

// A pointer event without a movement doesn't count: it comes when another window, such as a notification, no longer
// covers the pointer.
bool is_touch(const Event& event) {
  static Vec2 pointer;
  const auto* move = std::get_if<event::PointerMoved>(&event);
  return move ? std::exchange(pointer, move->pos) != move->pos : !std::holds_alternative<event::PointerGone>(event);
}

}

uint64_t now_ms() {
  using namespace std::chrono;
  return uint64_t(std::max<int64_t>(0, floor<milliseconds>(system_clock::now().time_since_epoch()).count()));
}

void note_activity() {
  raise(last_activity, now_ms());
  wake_watcher();
}

void note_input(std::span<const Event> events) {
  for (const Event& event : events)
    if (is_touch(event)) last_touch = now_ms();
  if (std::ranges::any_of(events, is_focus_change)) note_activity();
  if (std::ranges::none_of(events, is_deliberate)) return;
  const uint64_t now = now_ms(), before = last_input.exchange(now);
  // The input before this one counts only if half a second passed without another. After input at
  // 1000, 1200 and 1800, the last call raises the clock to 1700.
  if (before && now >= before + INPUT_COUNTS_AFTER) raise(last_activity, before + INPUT_COUNTS_AFTER);
  wake_watcher();
}

uint64_t last_active_ms(uint64_t now) {
  uint64_t last = last_activity;
  if (last > now && last_activity.compare_exchange_strong(last, now)) last = now;  // the clock was set back
  const uint64_t input = latest_input_counts_at();
  return input && now >= input ? std::max(last, input) : last;
}

uint64_t last_touched_ms() {
  return last_touch;
}

uint64_t latest_input_counts_at() {
  const uint64_t input = last_input;
  return input ? input + INPUT_COUNTS_AFTER : 0;
}

void watch_for_return(bool is_away) {
  is_watched = is_away;
}

net::Task<> user_is_back() {
  co_await returns().pop();
}

}
