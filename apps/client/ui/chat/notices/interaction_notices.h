#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// "This interaction failed", and the note that only the user can see a message.
void draw_interaction_notices(App&, Ui&, const Message&);

}
