#pragma once

#include "ui/widgets/names.h"

namespace ui::server_settings {

// Between a tab's title and the captions of its fields. `note` stands small behind it: "LVL 2".
void subsection_title(Ui&, const Caption&, const Caption& note = {});

}
