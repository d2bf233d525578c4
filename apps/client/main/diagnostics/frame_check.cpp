/*
 * Paints a magenta and a green block into the window's corner and judges by where they are seen
 * whether the window is drawn in place. step drives it: due_ says when an attempt may start,
 * attempt_ exists while the markers are on the screen, and with neither set the work is over. The
 * search runs on its own thread and answers through a future, so frames go on meanwhile.
 * take_answer ends the attempt and either plans a retry or lets act_on save the verdict or switch
 * the title bar.
 */
#include "main/diagnostics/frame_check.h"

#include <algorithm>
#include <cstdlib>
#include <thread>

#include <fmt/format.h>
#include <pthread.h>

#include "app/desktop/window.h"
#include "app/settings/preferences.h"
#include "base/log.h"
#include "local/prefs/appearance.h"
#include "toolkit/context.h"

namespace diagnostics {
namespace {

using namespace toolkit;

constexpr const char* LOG = "talverno::app";
constexpr int MARKER_WIDTH = 8, MARKER_HEIGHT = 6;
constexpr uint32_t MAGENTA = 0xFF00FF, GREEN = 0x00FF00;  // from left to right

// Compares channel by channel with wide margins, so 0xF010F0 still passes for magenta: 240 is at
// least 200 and 16 at most 80. The top byte is ignored.
bool looks_like(uint32_t pixel, uint32_t marker) {
  return std::ranges::all_of(std::array{0, 8, 16}, [=](int shift) {
    const uint8_t seen = uint8_t(pixel >> shift);
    return uint8_t(marker >> shift) ? seen >= 200 : seen <= 80;
  });
}

struct Block {
  // Starts inside out, so the first matching pixel sets all four edges. Without a match the width
  // is -1 + 1 - 56 = -56, which fails the size check.
  int left = CORNER_WIDTH, top = CORNER_HEIGHT, right = -1, bottom = -1;  // the first and last pixels within the block
};

// The marker's edges may be blurred.
std::optional<Block> find_marker(std::span<const uint32_t> corner, uint32_t colour) {
  Block block;
  int count = 0;
  for (int at = 0; at < std::ssize(corner); ++at) {
    if (!looks_like(corner[size_t(at)], colour)) continue;
    const int x = at % CORNER_WIDTH, y = at / CORNER_WIDTH;
    block = {std::min(block.left, x), std::min(block.top, y), std::max(block.right, x), std::max(block.bottom, y)};
    ++count;
  }
  const int width = block.right + 1 - block.left, height = block.bottom + 1 - block.top;
  // Blur may cost a pixel on each side, so 6 to 8 by 4 to 6 pixels will do. Nine tenths of the
  // block must match, 44 of 48 at full size, which rules out scattered pixels of the same colour.
  const bool has_its_size = width == std::clamp(width, MARKER_WIDTH - 2, MARKER_WIDTH) &&
                            height == std::clamp(height, MARKER_HEIGHT - 2, MARKER_HEIGHT);
  return has_its_size && count * 10 >= 9 * width * height ? std::optional(block) : std::nullopt;
}

void paint_markers(Context& ctx) {
  // Painting is in points, the search in pixels: at 2 pixels per point the marker is 4 by 3
  // points.
  const Vec2 size = Vec2{MARKER_WIDTH, MARKER_HEIGHT} / ctx.pixels_per_point();
  Painter painter = ctx.painter({Order::Debug, Id::of("frame_check")});
  painter.rect({{}, size}, {}, {255, 0, 255, 255});
  painter.rect({{size.x, 0}, {2 * size.x, size.y}}, {}, {0, 255, 0, 255});
}

std::future<std::optional<Offset>> start_search(FrameCheck::Search search) {
  std::packaged_task task(std::move(search));
  auto answer = task.get_future();
  std::thread thread(std::move(task));
  // The name has to be set before detach, after which the thread object no longer has a handle.
  pthread_setname_np(thread.native_handle(), "window check");
  thread.detach();
  return answer;
}

}

std::optional<Offset> find_markers(std::span<const uint32_t> corner) {
  const auto first = find_marker(corner, MAGENTA), second = find_marker(corner, GREEN);
  if (!first || !second) return {};
  // Touching markers give 1, as with columns 7 and 8; up to 3 allows for a blurred column on
  // either side.
  const int gap = second->left - first->right;
  if (gap < 1 || gap > 3 || std::abs(second->top - first->top) > 1) return {};
  // Works from the middle, so blur on both sides cancels out: columns 9 to 14 give (9 + 14 + 1 -
  // 8) / 2 = 8, just as 8 to 15 do.
  return Offset{(first->left + first->right + 1 - MARKER_WIDTH) / 2,
                (first->top + first->bottom + 1 - MARKER_HEIGHT) / 2};
}

FrameCheck::FrameCheck(app::App& app, std::string graphics, Search search)
    : graphics_(std::move(graphics)), search_(std::move(search)) {
  constexpr double FIRST_DELAY = 1.5;
  const auto& appearance = app.state<prefs::Appearance>();
  if (!appearance.windows_title_bar && !graphics_.empty() && graphics_ != appearance.frame_checked)
    due_ = app.ctx().input().time + FIRST_DELAY;
}

void FrameCheck::step(app::App& app, Context& ctx) {
  constexpr uint32_t FRAMES_UNTIL_SHOWN = 3;
  constexpr double SECONDS_UNTIL_SHOWN = 0.06;
  const double now = ctx.input().time;
  if (!due_) return;
  if (!attempt_) {
    // A window that can't be seen postpones the attempt without asking for a redraw.
    if (app::is_window_hidden(app) || ctx.input().window.minimized.value_or(false)) return;
    if (now < *due_) return ctx.request_redraw_after(*due_ - now);
    attempt_ = Attempt{.started = now};
  }
  paint_markers(ctx);
  ctx.request_redraw();
  auto& [started, frames, answer] = *attempt_;
  // Both limits must be met: at 144 frames a second three frames pass in about 20 ms, and a slow
  // window may draw fewer than three in 60 ms. The markers stay painted until the answer is there.
  if (++frames < FRAMES_UNTIL_SHOWN || now < started + SECONDS_UNTIL_SHOWN) return;
  // The future is valid once a search has started, so an attempt starts just one.
  if (!answer.valid()) answer = start_search(search_);
  if (answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready) take_answer(app, answer.get());
}

void FrameCheck::take_answer(app::App& app, std::optional<Offset> found) {
  constexpr int MOST_ATTEMPTS = 3;
  constexpr double RETRY_DELAY = 3;
  attempt_.reset();
  // Finished unless a branch below sets a new time. The redraw that step has already asked for
  // brings the frame that starts the timer.
  due_.reset();
  log::debug("talverno::window_frame", "window: check {} found the marker at {}", attempts_ + 1,
             found ? fmt::format("Some(({}, {}))", found->right, found->down) : "None");
  if (found) return act_on(app, *found);
  if (++attempts_ < MOST_ATTEMPTS)
    due_ = app.ctx().input().time + RETRY_DELAY;
  else
    log::info(LOG, "window: couldn't see where the graphics driver draws the window");
}

void FrameCheck::act_on(app::App& app, Offset offset) {
  constexpr double SECOND_CHECK_DELAY = 0.5;
  const auto [right, down] = offset;
  // One pixel of error is allowed either way, as blur can shift the measured place.
  const bool is_in_place = std::abs(right) <= 1 && std::abs(down) <= 1;
  if (has_switched_ && is_in_place)
    return log::info(LOG, "window: with the system's title bar the picture is in place");
  if (has_switched_)
    return log::warn(LOG, "window: with the system's title bar the picture is still {} px right and {} px down", right,
                     down);

  auto& appearance = app.state<prefs::Appearance>();
  if (is_in_place) {
    log::info(LOG, "window: the graphics driver draws the window in place");
    appearance.frame_checked = graphics_;
  } else {
    log::warn(LOG,
              "window: the graphics driver draws the window {} px right and {} px down of where it is; using the "
              "system's title bar",
              right, down);
    // The saved title bar setting also keeps the constructor from planning a check at the next
    // start. has_switched_ makes the second check report its result without changing anything.
    appearance.windows_title_bar = has_switched_ = true;
    app.ctx().send({WindowCommand::Decorations, true});
    due_ = app.ctx().input().time + SECOND_CHECK_DELAY;
    attempts_ = 0;
  }
  prefs::save(app);
}

}
