#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// Name, tags and time of a message that begins a group.
void draw_message_header(App&, Ui&, const Message&);

// The part that the compact row shares with it.
void draw_author_label(App&, Ui&, const Message&);
void draw_author_devices(App&, Ui&, const Message&);  // PlatformIndicators

}
