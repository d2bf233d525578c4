#pragma once

#include <cstdint>

#include "app/app.h"
#include "store/store.h"
#include "ui/sidebar/rail_drag.h"

namespace ui::sidebar {

const store::GuildFolder* find_rail_folder(const store::Store&, uint64_t id);
Colour folder_colour(const store::GuildFolder&);

Id current_place(App&);  // of the entry whose channels the sidebar shows

// From top to bottom: home, conversations with mentions, favourites, servers and folders.
void draw_rail_items(App&, Ui&, RailMarks&);

}
