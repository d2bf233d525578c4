#pragma once

#include <cstdint>
#include <optional>

// How the user has set up the desktop, as far as a window of ours goes by it.
namespace desktop_look {

enum class TextSmoothing : uint8_t { Grey, SubpixelsRgb, SubpixelsBgr };
TextSmoothing text_smoothing();

std::optional<int> wheel_lines();  // scrolled by one notch of the wheel; none: the desktop leaves it to us

// The desktop's accessibility settings are known shortly after the first call, from then on always current.
std::optional<bool> prefers_dark();  // none: the desktop doesn't say
bool wants_high_contrast();
bool reduces_motion();

float scale();  // physical pixels per point

}
