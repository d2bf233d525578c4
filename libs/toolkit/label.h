#pragma once

#include "toolkit/widgets.h"

namespace toolkit {

struct LabelLook {
  std::optional<Colour> colour{};  // where the text names none
  bool underline_when_hovered = false;
};

// What labels, links and check boxes are made of.
Label::Output place_label(Ui&, const Label&, const LabelLook& = {});

}
