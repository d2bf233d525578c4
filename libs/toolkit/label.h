#pragma once

#include "toolkit/widgets.h"

namespace toolkit {

struct LabelLook {
  std::optional<Colour> colour{};  // for text without a colour of its own
  bool underline_when_hovered = false;
};

// Places the text of labels, links and check boxes.
Label::Output place_label(Ui&, const Label&, const LabelLook& = {});

}
