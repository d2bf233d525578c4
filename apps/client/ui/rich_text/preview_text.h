#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/message.h"

namespace ui::rich_text {

// A message in plain text, for where nothing of it can be clicked: names stand for its mentions, and its spoilers stay
// covered unless the user has them all shown.
std::string preview_text(App&, const discord::model::Message&);
std::string preview_text(App&, const discord::model::Message&, std::string_view part);  // such as an embed's
std::string preview_line(App&, const discord::model::Message&);                         // the first line of that

}
