#pragma once

#include "app/app.h"
#include "discord/model/message.h"
#include "ui/widgets/names.h"

namespace ui::embeds {

// From the provider down to the fields, within a region that is as wide as the card lets it. `least_width`: what the
// card takes anyway.
void draw_card_text(App&, Ui&, const Message&, const Embed&, float least_width);

}
