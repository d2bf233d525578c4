#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::rich_text {

// The text as draw_markdown shows it, for screen readers or places without room for its look: without formatting marks,
// with names for mentions, and with "[SPOILER]" for what is still covered.
std::string spoken_text(App&, const discord::model::Message&, std::string_view text);

}
