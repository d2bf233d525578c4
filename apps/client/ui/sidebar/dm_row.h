/*
 * Gives the height and the drawing of one conversation row.
 */
#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {

float dm_row_height();
void draw_dm_row(App&, Ui&, const Rect&, const Channel&);

}
