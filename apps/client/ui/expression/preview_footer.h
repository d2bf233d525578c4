#pragma once

#include <optional>
#include <string>

#include "ui/expression/sections.h"

namespace ui::expression {

inline constexpr float FOOTER_HEIGHT = 48;

// The emoji or sticker under the pointer, larger and with its name.
struct Preview {
  std::string picture{};  // its address
  std::string title{}, subtitle{};
  std::optional<SectionIcon> source{};  // of the server it comes from
};
void draw_preview_footer(Ui&, const Rect&, const Preview&);

}
