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
  bool light = false;  // goes onto the "light" palette
  std::span<const PresetStop> stops;
};

// In the order of the numbers by which settings name them: "preset:3".
std::span<const GradientPreset> gradient_presets();
std::optional<size_t> preset_number(std::string_view setting);

Gradient gradient_of(const GradientPreset&);
Palette with_preset(Palette, const GradientPreset&);

// The user's own colours, 0xRRGGBB. `strength` in percent is how much of them shows through.
Palette with_gradient(Palette, std::span<const uint32_t> colours, float angle, float strength = 85);

}
