#pragma once

#include <span>

#include "app/app.h"
#include "discord/model/message.h"

namespace toolkit {
class Ui;
}

namespace ui::inbox {

// Mentions from one channel, at least one. True: it was clicked, and the channel can be opened.
bool draw_card(App&, toolkit::Ui&, std::span<const discord::model::Message>);

}
