#pragma once

#include "app/app.h"
#include "ui/boosts/catalogue.h"
#include "ui/widgets/names.h"

namespace ui::boosts {

// Shows the open dialog if it is a question or a notice.
void draw_choice_dialogs(App&, Context&, const BoostCatalogue&);

}
