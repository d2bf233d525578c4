#pragma once

#include "app/app.h"
#include "discord/model/user.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Shared servers, and buttons for friendship and blocking, in one row.
void draw_relationship_bar(App&, Ui&, const User&);

}
