#pragma once

#include <cstdint>

#include "app/app.h"
#include "ui/widgets/choices.h"

// The dialog before going live: which screen or window, how sharp, and with its sound or without.
namespace ui::call {

inline constexpr Choice<uint32_t> FRAME_RATES[] = {{15, "15 FPS"}, {30, "30 FPS"}, {60, "60 FPS"}};

struct StreamRights {
  uint8_t premium_type = 0;  // the user's
  uint8_t boost_tier = 0;    // of the call's server
};

// Why the user can't stream like that, as an English key; null: they can. Height 0 is the source's own.
const char* quality_refusal(StreamRights, uint32_t height, uint32_t frames_per_second);

void draw_share_picker(App&, toolkit::Context&);

}
