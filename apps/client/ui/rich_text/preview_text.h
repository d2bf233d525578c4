#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::rich_text {

// A message as plain text, for places where nothing in it can be clicked. Mentions become names, and spoilers stay
// covered unless the user has chosen to show them all.
std::string preview_text(App&, const discord::model::Message&);
std::string preview_text(App&, const discord::model::Message&, std::string_view part);  // one part, such as an embed's
std::string preview_line(App&, const discord::model::Message&);                         // only the first line

}
