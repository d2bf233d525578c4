#pragma once

#include <string>
#include <string_view>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::rich_text {

// What draw_markdown shows of that text, for somebody who hears it: without the marks of its look, names in the place
// of mentions, and "[SPOILER]" in that of what is still covered.
std::string spoken_text(App&, const discord::model::Message&, std::string_view text);

}
