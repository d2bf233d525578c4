#pragma once

#include "ui/widgets/names.h"

namespace ui {

// What stands in place of a list in which a search finds nothing. Who hears it, hears so once the typing rests.
void speak_no_match(Ui&, const Caption&);
Response no_match(Ui&, const Caption&);  // shows it, too

}
