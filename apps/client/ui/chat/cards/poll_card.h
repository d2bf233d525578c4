#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_poll(App&, Ui&, const Message&);

std::string poll_time_left(const Poll&);  // "3h left", "Poll closed"; empty: it doesn't end

// An answer as a screen reader speaks it: with its votes, once they show.
std::string spoken_answer(const Poll&, const PollAnswer&);

}
