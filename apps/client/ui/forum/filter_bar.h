#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/widgets/names.h"

namespace ui::forum {

// "Sort & View" and the tags to filter by, with their popouts.
void draw_filter_bar(App&, Ui&, const Channel& forum);

}
