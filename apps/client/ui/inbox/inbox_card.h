#pragma once

#include <optional>
#include <span>

#include "app/app.h"
#include "discord/model/message.h"

namespace toolkit {
class Ui;
}

namespace ui::inbox {

// Draws mentions from one channel, at least one. Returns the one that was clicked, if its channel can be opened.
std::optional<discord::model::Snowflake> draw_card(App&, toolkit::Ui&, std::span<const discord::model::Message>);

}
