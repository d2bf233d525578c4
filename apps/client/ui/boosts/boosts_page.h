#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// A server's levels, perks and boosters.
namespace ui::boosts {

void start_afresh(App&, Snowflake guild);                               // when the page is opened
void draw_boosts_page(App&, Ui&, const Rect& header, Snowflake guild);  // header: the room beside the title

}
