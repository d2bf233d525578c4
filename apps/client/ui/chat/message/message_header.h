#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Name, tags and time of a message that begins a group.
void draw_message_header(App&, Ui&, const Message&);

// The author's name, which the compact row shows, too.
void draw_author_label(App&, Ui&, const Message&);
void draw_author_devices(App&, Ui&, const Message&);  // for the plug-in PlatformIndicators

}
