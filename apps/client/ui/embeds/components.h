#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Buttons, lists, texts and pictures that an application built into its message.
void draw_components(App&, Ui&, const Message&);

}
