#pragma once

#include "ui/widgets/names.h"

namespace ui {

// Shown in place of a list in which a search finds nothing. A screen reader says it once the typing pauses.
void speak_no_match(Ui&, const Caption&);
Response no_match(Ui&, const Caption&);  // also shows it

}
