#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// A sound file or voice message with its player. One file plays at a time, whatever channel is open.
void draw_audio_card(App&, Ui&, const Attachment&);

}
