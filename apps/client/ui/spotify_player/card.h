#pragma once

#include "app/app.h"
#include "ui/widgets/names.h"

// The small player at the top of the user panel.
namespace ui::spotify_player {

float card_height(App&);  // 0 while the experiment is off
void draw_spotify_card(App&, Ui&, const Rect&);

}
