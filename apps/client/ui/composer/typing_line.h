#pragma once

#include "app/app.h"
#include "discord/model/channel.h"
#include "toolkit/types.h"

namespace toolkit {
class Ui;
}

namespace ui::composer {

// Its gaps are {name}, or {a} and {b}.
const char* typing_sentence(size_t people);

// Above the message box, over the end of the message list: who is writing, and how long slow mode makes one wait.
void draw_typing_line(App&, toolkit::Ui&, const discord::model::Channel&, const toolkit::Rect& composer);

}
