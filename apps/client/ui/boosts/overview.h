#pragma once

#include "app/app.h"
#include "ui/boosts/catalogue.h"
#include "ui/boosts/history.h"

namespace ui::boosts {

inline constexpr float OVERVIEW_WIDTH = 376;

// Those who manage the server see its counts and notices, other members an invitation to boost it.
void draw_boosts_overview(App&, Ui&, const BoostCatalogue&, const BoostHistory&);

}
