#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

void draw_component_button(App&, Ui&, const Message&, const Component&);

// The picture of an emoji in a button or an option; empty: it has none.
std::string emoji_picture(const std::optional<ReactionEmoji>&);

}
