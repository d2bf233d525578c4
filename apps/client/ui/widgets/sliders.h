#pragma once

#include "ui/widgets/names.h"

// Sliders over whole numbers, with the value in a bubble above the knob. Left and Right move them too.
namespace ui {

struct SliderRange {
  float from = 0, to = 100;
  const char* unit = "%";
  float key_step = 5;
};

struct Slid {
  bool changed = false;
  bool released = false;  // time to save: a drag has ended, or a click or key has set the value

  explicit operator bool() const { return changed || released; }
};

void paint_knob(Painter&, Vec2 center);

Slid slider_at(Ui&, const Rect&, Id, const Caption& name, float& value, const SliderRange& = {});
Slid slider_row(Ui&, Id, const Caption&, float& value, const SliderRange& = {});  // below its caption, as in a menu

}
