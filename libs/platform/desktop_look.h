#pragma once

#include <cstdint>
#include <optional>

// How the user has set up the desktop, as far as a window of ours goes by it.
namespace desktop_look {

enum class TextSmoothing : uint8_t { Grey, SubpixelsRgb, SubpixelsBgr };
TextSmoothing text_smoothing();

std::optional<int> wheel_lines();  // scrolled by one notch of the wheel; none: the desktop leaves it to us

// Whether the desktop is dark; none: it doesn't say. Known shortly after the first call, from then on always current.
std::optional<bool> prefers_dark();
bool wants_high_contrast();  // these two are known as late
bool reduces_motion();

float scale();  // physical pixels per point

}
