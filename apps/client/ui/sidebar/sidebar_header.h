#pragma once

#include "app/app.h"
#include "discord/model/guild.h"
#include "ui/widgets/names.h"

namespace ui::sidebar {

inline constexpr float HEADER_HEIGHT = 48;

// A server's name with its badge; a click on it opens the server's menu. `banner`: how much of it shows behind.
void draw_server_header(App&, Ui&, const Rect&, const Guild&, float banner);

void draw_finder(App&, Ui&, const Rect&);                // over the conversations: finds any place by its name
void draw_list_title(Ui&, const Rect&, const Caption&);  // of a list that belongs to no server

}
