#pragma once

#include "discord/model/user.h"
#include "ui/context_menu/context_menu.h"

// The rows of the menu under a server's name. True: it was clicked.
namespace ui::sidebar {

bool server_menu_row(Ui&, const context_menu::MenuItem&);
bool server_tag_row(Ui&, const WornTag&);
void server_menu_separator(Ui&);

}
