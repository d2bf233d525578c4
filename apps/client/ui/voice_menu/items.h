#pragma once

#include <optional>

#include "app/app.h"
#include "ui/widgets/menu.h"
#include "ui/widgets/sliders.h"

// Rows that leave their menu open, so that several things can be changed in a row.
namespace ui::voice_menu {

using MenuItem = menu::Item<app::Action>;

struct CheckItem {
  Caption label;
  bool on = false;
  app::Action flip;
  bool enabled = true;
  Caption tooltip{};
  std::optional<Colour> dot{};  // before the label
};
MenuItem check_item(App&, CheckItem);

// `set` runs at once, while the slider is dragged; the voice preferences are saved when it is released.
MenuItem slider_item(App&, const char* label, float value, const SliderRange&, std::function<void(App&, float)> set);

MenuItem deafen_item(App&);

}
