#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "toolkit/types.h"

namespace toolkit {
class Ui;
}

namespace ui::composer {

// The gaps in the sentence are {name}, or {a} and {b}.
const char* typing_sentence(size_t people);

// Above the message box, over the end of the message list: says who is typing, and how long the user must wait in slow
// mode.
void draw_typing_line(App&, toolkit::Ui&, const discord::model::Channel&, const toolkit::Rect& composer);

}
