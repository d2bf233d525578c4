#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::rich_text {

// What draw_markdown shows of that text, for somebody who hears it or where there is no room for its look: without the
// marks, names in the place of mentions, and "[SPOILER]" in that of what is still covered.
std::string spoken_text(App&, const discord::model::Message&, std::string_view text);

}
