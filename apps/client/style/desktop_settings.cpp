/*
 * Takes the text antialiasing and the wheel speed from the desktop and logs what it chose. The
 * first goes into a global of drawcore, the second into the given context.
 */
#include "style/desktop_settings.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "base/log.h"
#include "drawcore/text_mode.h"
#include "platform/desktop_look.h"
#include "toolkit/context.h"

namespace style {
namespace {

using drawcore::TextAntialiasing;

struct Mode {
  const char* in_environment;
  const char* in_log;
  TextAntialiasing mode;
  desktop_look::TextSmoothing on_desktop;
};
constexpr Mode MODES[]{
    {"gray", "grayscale", TextAntialiasing::Grayscale, desktop_look::TextSmoothing::Grey},
    {"rgb", "LCD (RGB)", TextAntialiasing::LcdRgb, desktop_look::TextSmoothing::SubpixelsRgb},
    {"bgr", "LCD (BGR)", TextAntialiasing::LcdBgr, desktop_look::TextSmoothing::SubpixelsBgr},
};

// The environment wins only if it matches a row exactly; otherwise the desktop's setting picks the
// row. That search is dereferenced unchecked, so MODES needs a row for every value that
// text_smoothing() can return.
const Mode& chosen_mode() {
  const char* forced = std::getenv("TALVERNO_TEXT_AA");
  for (const Mode& mode : MODES)
    if (forced && std::string_view(forced) == mode.in_environment) return mode;
  return *std::ranges::find(MODES, desktop_look::text_smoothing(), &Mode::on_desktop);
}

}

void apply_text_antialiasing() {
  const Mode& mode = chosen_mode();
  log::info("talverno::style", "fonts: {} antialiasing", mode.in_log);
  drawcore::text_antialiasing = mode.mode;
}

void apply_wheel_scroll_speed(toolkit::Context& ctx) {
  constexpr float THREE_LINES = 100;  // points
  const std::optional<int> lines = desktop_look::wheel_lines();
  // Three lines make 100 points, so one line makes 33.3. More than 100 lines count as 100, and an
  // unknown setting counts as three.
  const float speed = lines ? THREE_LINES * float(std::min(*lines, 100)) / 3 : THREE_LINES;
  log::info("talverno::style", "scrolling: {} px per wheel notch", speed);
  ctx.set_line_speed(speed);
}

}
