#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

// A player for a sound file or voice message. Only one file plays at a time, whatever channel is open.
void draw_audio_card(App&, Ui&, const Attachment&);

}
