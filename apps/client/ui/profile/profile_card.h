#pragma once

#include <string>

#include "ui/profile/shown_person.h"

namespace ui::profile {

struct CardLook {
  float width = 300;
  float inset = 0;                 // of the coloured frame
  std::string* message = nullptr;  // the text of the field for writing to them; null: no field
  bool answered = false;           // that message answers their status
};

// Banner, picture, status and all that is known about somebody.
void draw_card(App&, Ui&, const ShownPerson&, const CardLook&);

}
