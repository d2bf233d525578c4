#pragma once

#include "app/app.h"
#include "ui/boosts/catalogue.h"
#include "ui/widgets/names.h"

namespace ui::boosts {

// The row of level cards, and below it the grid of perk cards.
void draw_levels_and_perks(App&, Ui&, const BoostCatalogue&);

}
