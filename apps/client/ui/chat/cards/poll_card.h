#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::chat {

void draw_poll(App&, Ui&, const Message&);

std::string poll_time_left(const Poll&);  // "3h left", "Poll closed"; empty: it doesn't end

// An answer as a screen reader says it: with its votes, once they can be seen.
std::string spoken_answer(const Poll&, const PollAnswer&);

}
