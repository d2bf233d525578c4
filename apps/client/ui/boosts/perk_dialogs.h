#pragma once

#include "app/app.h"
#include "ui/boosts/catalogue.h"
#include "ui/widgets/names.h"

namespace ui::boosts {

// Shows the open dialog if it is that of a perk, of a level or of the badge packs.
void draw_perk_dialogs(App&, Context&, const BoostCatalogue&);

}
