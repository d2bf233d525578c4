#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// A list to choose from. One at a time is open.
void draw_select_menu(App&, Ui&, const Message&, const Component&);

}
