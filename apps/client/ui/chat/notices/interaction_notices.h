#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// "This interaction failed", and what only the user can see.
void draw_interaction_notices(App&, Ui&, const Message&);

}
