#pragma once

#include <cstdint>
#include <optional>

// The desktop settings of the user that our window follows.
namespace desktop_look {

enum class TextSmoothing : uint8_t { Grey, SubpixelsRgb, SubpixelsBgr };
TextSmoothing text_smoothing();

std::optional<int> wheel_lines();  // scrolled by one notch of the wheel; none: the desktop has no such setting

// The desktop's accessibility settings are known shortly after the first call, from then on always current.
std::optional<bool> prefers_dark();  // none: the desktop doesn't say
bool wants_high_contrast();
bool reduces_motion();

float scale();  // physical pixels per point

}
