#pragma once

#include "toolkit/types.h"

// The client's own orange. Where a theme may replace it, use the palette's `accent`.
namespace palette {

inline constexpr toolkit::Colour ACCENT{196, 81, 31, 255}, ACCENT_LIT{169, 69, 25, 255};

}
