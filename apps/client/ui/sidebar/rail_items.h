#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/app.h"
#include "store/store.h"
#include "ui/sidebar/rail_drag.h"

namespace ui::sidebar {

struct RailEntry {
  const store::GuildFolder* folder = nullptr;  // none: a server that stands alone
  std::vector<Snowflake> guilds;               // those the store knows
};
std::vector<RailEntry> rail_entries(const store::Store&);

const store::GuildFolder* find_rail_folder(const store::Store&, uint64_t id);
Colour folder_colour(const store::GuildFolder&);

Id current_place(App&);  // of the entry whose channels the sidebar shows

// From top to bottom: home, conversations with mentions, favourites, servers and folders.
void draw_rail_items(App&, Ui&, RailMarks&);

}
