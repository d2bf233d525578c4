#pragma once

#include "ui/profile/shown_person.h"

namespace ui::profile {

// All below the picture, from the name to the roles.
void draw_body(App&, Ui&, const ShownPerson&);

// Pieces that several sections share.
void section_heading(Ui&, const palette::Palette&, const Caption&);
void info_line(Ui&, const palette::Palette&, std::string_view);
Colour chip_line(const ShownPerson&);  // around roles

}
