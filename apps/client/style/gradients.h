#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "style/palette.h"

namespace palette {

struct PresetStop {
  uint32_t colour = 0;  // 0xRRGGBB
  float percent = 0;
};

struct GradientPreset {
  std::string_view name;
  float angle = 0;
  bool light = false;  // belongs on the "light" palette
  std::span<const PresetStop> stops;
};

// Settings refer to them by their place in this list: "preset:3".
std::span<const GradientPreset> gradient_presets();
std::optional<size_t> preset_number(std::string_view setting);

Gradient gradient_of(const GradientPreset&);
Palette with_preset(Palette, const GradientPreset&);

// The user's own colours, 0xRRGGBB. `strength`: how much of them shows through, in percent.
Palette with_gradient(Palette, std::span<const uint32_t> colours, float angle, float strength = 85);

}
