#pragma once

#include <string_view>
#include <vector>

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// Buttons, lists, texts and pictures that an application built into its message.
void draw_components(App&, Ui&, const Message&);

std::vector<std::string_view> texts_in_sight(App&, const Message&);  // the texts that no spoiler hides

}
