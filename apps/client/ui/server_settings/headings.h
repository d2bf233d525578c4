#pragma once

#include "ui/widgets/names.h"

namespace ui::server_settings {

// A heading between a tab's title and the captions of its fields. `note` follows it in small letters: "LVL 2".
void subsection_title(Ui&, const Caption&, const Caption& note = {});

}
