/*
 * Declares the drawing of all files attached to a message.
 */
#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_attachments(App&, Ui&, const Message&);

}
