#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Pictures, films and cards of what a message links to or an application says, one below the other.
void draw_embeds(App&, Ui&, const Message&);

}
