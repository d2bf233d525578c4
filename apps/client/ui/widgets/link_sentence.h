#pragma once

#include "ui/widgets/names.h"

namespace ui {

// A centred sentence whose one gap is a link: "You can {link} for now.". True: the link was clicked.
bool link_sentence(Ui&, const char* english, const Caption& link);

}
