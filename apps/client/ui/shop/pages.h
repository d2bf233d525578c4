#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

namespace ui::shop {

void draw_nitro_page(App&, Ui&);
void draw_shop_page(App&, Ui&);
void draw_quests_page(App&, Ui&);

}
