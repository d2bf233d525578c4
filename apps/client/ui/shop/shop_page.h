/*
 * Declares the function that draws the Shop page, header included.
 */
#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::shop {

void draw_shop_page(App&, Ui&);

}
